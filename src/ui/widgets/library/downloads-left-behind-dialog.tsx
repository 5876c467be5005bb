import { Button, Dialog, DialogActions, DialogContent, DialogContentText, DialogTitle } from '@mui/material';
import { useTexts } from '../../../i18n/use-texts';
import { useBackCloses } from '../../navigation/overlays';
import { RADIUS } from '../../theme/layout';
import type { OpenDialog } from '../dialog-host';

export interface DownloadsLeftBehindDialogProps extends OpenDialog<unknown> {
  readonly oldPath: string;
  readonly newPath: string;
}

/** After a playlist was renamed: says where its downloads are and how to have them again. */
export function DownloadsLeftBehindDialog({
  isOpen,
  close,
  onExited,
  oldPath,
  newPath,
}: DownloadsLeftBehindDialogProps) {
  const t = useTexts();
  const { downloadFileNotice, playlistRenamedNotice, manualMoveHint, oldNewPath, syncAfterMove, gotIt } =
    t.library.createPlaylist;
  useBackCloses(isOpen, close);
  return (
    <Dialog open={isOpen} onClose={() => close()} slotProps={{ transition: { onExited } }} maxWidth="sm" fullWidth>
      <DialogTitle>{downloadFileNotice}</DialogTitle>
      <DialogContent sx={{ '& > *': { mb: 2, whiteSpace: 'pre-line' } }}>
        <DialogContentText>{playlistRenamedNotice}</DialogContentText>
        <DialogContentText>{manualMoveHint}</DialogContentText>
        <DialogContentText
          sx={{
            p: 1.5,
            borderRadius: RADIUS.md,
            bgcolor: 'surfaceContainerHighest',
            fontFamily: 'monospace',
            fontSize: '0.8125rem',
            overflowWrap: 'anywhere',
            userSelect: 'text',
          }}
        >
          {oldNewPath({ oldPath, newPath })}
        </DialogContentText>
        <DialogContentText>{syncAfterMove}</DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button variant="contained" onClick={() => close()}>
          {gotIt}
        </Button>
      </DialogActions>
    </Dialog>
  );
}
