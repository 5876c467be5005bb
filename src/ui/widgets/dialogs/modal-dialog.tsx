import { Dialog, type DialogProps } from '@mui/material';
import { useBackCloses } from '../../navigation/overlays';
import type { OpenDialog } from './dialog-host';

export interface ModalDialogProps
  extends OpenDialog<never>,
    Pick<DialogProps, 'role' | 'maxWidth' | 'sx' | 'children'> {
  /** A press beside it does not close it. */
  readonly isInsistent?: boolean;
}

/** For `useDialogs().open`. Back, Escape and a press beside it close it without an answer. */
export function ModalDialog({ isOpen, close, onExited, isInsistent, ...dialog }: ModalDialogProps) {
  useBackCloses(isOpen, close);
  return (
    <Dialog
      {...dialog}
      fullWidth
      open={isOpen}
      onClose={(_, reason) => (isInsistent && reason === 'backdropClick') || close()}
      slotProps={{ transition: { onExited } }}
    />
  );
}
