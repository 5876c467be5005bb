import { Box } from '@mui/material';
import { cssColorOf } from '../../theme/argb';
import { RADIUS } from '../../theme/layout';

export function ColorSwatch({ color, size }: { color: number; size: number }) {
  return (
    <Box
      component="span"
      style={{ backgroundColor: cssColorOf(color) }}
      sx={{ flexShrink: 0, width: size, height: size, border: 1, borderColor: 'outline', borderRadius: RADIUS.md }}
    />
  );
}
