import RefreshIcon from '@mui/icons-material/Refresh';
import { Box, Stack, Typography } from '@mui/material';
import { useMemo } from 'react';
import { encode } from 'uqr';
import { useTexts } from '../../../../../i18n/use-texts';
import { RADIUS } from '../../../../theme/layout';

const CODE_SIZE = 200;
const MARGIN = 16;
export const QR_CARD_SIZE = CODE_SIZE + 2 * MARGIN;

/** Black on white in the dark theme too, as cameras expect it. */
export function QrLoginCard({ url, isExpired }: { url: string; isExpired: boolean }) {
  const t = useTexts();
  const { size, path } = useMemo(() => draw(url), [url]);
  return (
    <Box
      sx={{
        position: 'relative',
        display: 'flex',
        p: `${MARGIN}px`,
        borderRadius: RADIUS.lg,
        bgcolor: '#fff',
        color: '#000',
      }}
    >
      <svg
        role="img"
        aria-label={t.account.qrLogin}
        width={CODE_SIZE}
        height={CODE_SIZE}
        viewBox={`0 0 ${size} ${size}`}
        shapeRendering="crispEdges"
        opacity={isExpired ? 0.1 : 1}
      >
        <path d={path} />
      </svg>
      {isExpired && (
        <Stack spacing={1} sx={{ position: 'absolute', inset: MARGIN, alignItems: 'center', justifyContent: 'center' }}>
          <RefreshIcon sx={{ fontSize: 40 }} />
          <Typography align="center">{t.account.qrExpired}</Typography>
        </Stack>
      )}
    </Box>
  );
}

function draw(text: string): { size: number; path: string } {
  const { size, data } = encode(text, { border: 0 });
  const squares = data.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : '')));
  return { size, path: squares.join('') };
}
