import FolderIcon from '@mui/icons-material/Folder';
import { Box } from '@mui/material';
import { PlaylistCoverImage, type PlaylistCoverVariant } from '../../../widgets/images/playlist-cover-image';

/** Fills its container. */
export function CategoryCover({ path, variant }: { path: string | null; variant: PlaylistCoverVariant }) {
  return <PlaylistCoverImage localPath={path} networkUrl={null} variant={variant} placeholder={<DefaultCover />} />;
}

function DefaultCover() {
  return (
    <Box
      sx={({ palette }) => ({
        height: 1,
        display: 'grid',
        placeContent: 'center',
        background: `linear-gradient(135deg, ${palette.primaryContainer}, ${palette.tertiaryContainer})`,
      })}
    >
      <FolderIcon sx={{ fontSize: 48, color: 'onPrimaryContainer' }} />
    </Box>
  );
}
