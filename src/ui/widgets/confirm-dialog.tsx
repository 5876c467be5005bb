import { Button, Dialog, DialogActions, DialogContent, DialogContentText, DialogTitle } from '@mui/material';
import { useTexts } from '../../i18n/use-texts';
import { useBackCloses } from '../navigation/overlays';
import type { Dialogs, OpenDialog } from './dialog-host';

export interface DestructiveStep {
  readonly title: string;
  readonly content: string;
  readonly confirmLabel: string;
}

/** Asks before something is deleted. Only a press on the confirming button counts as yes. */
export async function showConfirmDestructiveDialog(dialogs: Dialogs, step: DestructiveStep): Promise<boolean> {
  const answer = await dialogs.open<boolean>((dialog) => <ConfirmDestructiveDialog {...dialog} {...step} />);
  return answer === true;
}

function ConfirmDestructiveDialog({
  isOpen,
  close,
  onExited,
  title,
  content,
  confirmLabel,
}: OpenDialog<boolean> & DestructiveStep) {
  const t = useTexts();
  useBackCloses(isOpen, close);
  return (
    <Dialog
      role="alertdialog"
      open={isOpen}
      onClose={() => close()}
      slotProps={{ transition: { onExited } }}
      maxWidth="xs"
      fullWidth
    >
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <DialogContentText sx={{ whiteSpace: 'pre-line' }}>{content}</DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close(false)}>{t.general.cancel}</Button>
        <Button variant="contained" color="error" onClick={() => close(true)}>
          {confirmLabel}
        </Button>
      </DialogActions>
    </Dialog>
  );
}
