import { Typography } from '@mui/material';

/** The label of a choice that leaves the matter to the system, and what that comes to at present. */
export function SystemChoice({ label, present }: { label: string; present: string }) {
  return (
    <>
      {label}{' '}
      <Typography component="span" variant="body2" color="textSecondary">
        ({present})
      </Typography>
    </>
  );
}
