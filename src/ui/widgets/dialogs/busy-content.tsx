import { CircularProgress, DialogContent, DialogContentText } from '@mui/material';

export interface BusyContentProps {
  readonly status: string;
  /** How much is done, 0 to 1; null while that is not known. */
  readonly share?: number | null;
}

/** What a dialog shows while its work runs. */
export function BusyContent({ status, share = null }: BusyContentProps) {
  return (
    <DialogContent sx={{ display: 'flex', alignItems: 'center', gap: 2.5, pb: 3, overflow: 'hidden' }}>
      <CircularProgress
        aria-label={status}
        size={32}
        sx={{ flexShrink: 0 }}
        {...(share !== null && { variant: 'determinate', value: share * 100 })}
      />
      <DialogContentText>{status}</DialogContentText>
    </DialogContent>
  );
}
