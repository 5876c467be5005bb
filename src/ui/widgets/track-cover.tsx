import MusicNoteIcon from '@mui/icons-material/MusicNote';
import { Box } from '@mui/material';
import type { Track } from '../../data/models/track';
import { ImagePlaceholder } from './image-placeholder';
import { Picture } from './picture';
import { useDownloadedImage } from './use-downloaded-image';

export interface TrackCoverProps {
  readonly track: Track | null;
  /** Instead of the track's own picture; a downloaded cover still goes first. */
  readonly imageUrl?: string | null;
  readonly aspectRatio?: number;
  readonly borderRadius?: string | number;
  readonly showLoadingIndicator?: boolean;
}

/** The large cover of the player, as wide as its box. */
export function TrackCover({
  track,
  imageUrl,
  aspectRatio = 1,
  borderRadius = 0,
  showLoadingIndicator = true,
}: TrackCoverProps) {
  const localPath = useDownloadedImage(track, 'cover.jpg');
  return (
    <Box sx={{ width: 1, aspectRatio, overflow: 'hidden', borderRadius, bgcolor: 'surfaceContainer' }}>
      <Picture
        localPath={localPath}
        networkUrl={imageUrl ?? track?.thumbnailUrl}
        targetSize={1280}
        placeholder={<ImagePlaceholder Icon={MusicNoteIcon} />}
        showLoadingIndicator={showLoadingIndicator}
      />
    </Box>
  );
}
