import { Button, DialogActions, DialogContent, DialogContentText, DialogTitle } from '@mui/material';
import { useTexts } from '../../../i18n/use-texts';
import type { Dialogs, OpenDialog } from './dialog-host';
import { ModalDialog } from './modal-dialog';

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

function ConfirmDestructiveDialog({ title, content, confirmLabel, ...dialog }: OpenDialog<boolean> & DestructiveStep) {
  const t = useTexts();
  return (
    <ModalDialog {...dialog} role="alertdialog" maxWidth="xs">
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <DialogContentText sx={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere' }}>{content}</DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => dialog.close(false)}>{t.general.cancel}</Button>
        <Button variant="contained" color="error" onClick={() => dialog.close(true)}>
          {confirmLabel}
        </Button>
      </DialogActions>
    </ModalDialog>
  );
}
