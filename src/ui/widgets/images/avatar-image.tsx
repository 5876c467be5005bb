import PersonIcon from '@mui/icons-material/Person';
import { Box } from '@mui/material';
import { ImagePlaceholder } from './image-placeholder';
import { Picture } from './picture';

export interface AvatarImageProps {
  readonly localPath?: string | null | undefined;
  readonly imageUrl: string | null | undefined;
  readonly size?: number;
}

export function AvatarImage({ localPath, imageUrl, size = 40 }: AvatarImageProps) {
  return (
    <Box sx={{ width: size, height: size, flexShrink: 0, borderRadius: '50%', overflow: 'hidden' }}>
      <Picture
        localPath={localPath}
        networkUrl={imageUrl}
        targetSize={160}
        placeholder={<ImagePlaceholder Icon={PersonIcon} iconSize={size / 2} />}
      />
    </Box>
  );
}
