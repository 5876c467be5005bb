import { CircularProgress } from '@mui/material';
import { useTexts } from '../../../../i18n/use-texts';

/** In place of a tile's chevron while its work runs. */
export function BusySign() {
  const t = useTexts();
  return <CircularProgress size={20} aria-label={t.general.loading} sx={{ mr: 0.25, flexShrink: 0 }} />;
}
