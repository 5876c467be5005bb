import { Typography } from '@mui/material';
import { useTexts } from '../../../i18n/use-texts';

export function QueuePage() {
  const t = useTexts();
  return (
    <Typography variant="h5" component="h1" sx={{ p: 2 }}>
      {t.nav.queue}
    </Typography>
  );
}
