import { Dialog, type DialogProps } from '@mui/material';
import { useBackCloses } from '../../navigation/overlays';
import type { OpenDialog } from './dialog-host';

export interface ModalDialogProps
  extends OpenDialog<never>,
    Pick<DialogProps, 'role' | 'maxWidth' | 'sx' | 'children'> {}

/** For `useDialogs().open`. Back, Escape and a press beside it close it without an answer. */
export function ModalDialog({ isOpen, close, onExited, ...dialog }: ModalDialogProps) {
  useBackCloses(isOpen, close);
  return (
    <Dialog {...dialog} fullWidth open={isOpen} onClose={() => close()} slotProps={{ transition: { onExited } }} />
  );
}
