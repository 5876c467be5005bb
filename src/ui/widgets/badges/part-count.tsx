import { Box } from '@mui/material';
import { RADIUS } from '../../theme/layout';

/** For example "3P". */
export function PartCount({ count }: { count: number }) {
  return (
    <Box
      component="span"
      sx={{
        px: 0.5,
        flexShrink: 0,
        borderRadius: RADIUS.sm,
        bgcolor: 'primaryContainer',
        color: 'onPrimaryContainer',
        fontSize: 11,
        fontWeight: 500,
        lineHeight: '16px',
      }}
    >
      {count}P
    </Box>
  );
}
