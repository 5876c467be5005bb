import { Dialog, type DialogProps } from '@mui/material';
import { useBackCloses } from '../../navigation/overlays';
import type { OpenDialog } from './dialog-host';

export interface ModalDialogProps
  extends OpenDialog<never>,
    Pick<DialogProps, 'role' | 'maxWidth' | 'sx' | 'children'> {
  /** A press beside it does not close it. */
  readonly isInsistent?: boolean;
  /** Escape does not close it. */
  readonly ignoresEscape?: boolean;
  /** Nothing closes it while its work runs. */
  readonly isBusy?: boolean;
}

/** For `useDialogs().open`. Back, Escape and a press beside it close it without an answer. */
export function ModalDialog(props: ModalDialogProps) {
  const { isOpen, close, onExited, isInsistent, ignoresEscape, isBusy, ...dialog } = props;
  const isIgnored = { backdropClick: isInsistent, escapeKeyDown: ignoresEscape };
  const dismiss = () => isBusy || close();
  useBackCloses(isOpen, dismiss);
  return (
    <Dialog
      {...dialog}
      fullWidth
      open={isOpen}
      onClose={(_, reason) => isIgnored[reason] || dismiss()}
      slotProps={{ transition: { onExited } }}
    />
  );
}
