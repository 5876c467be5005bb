import { CircularProgress } from '@mui/material';
import { useTexts } from '../../../../i18n/use-texts';

/** In place of a chevron or a label while work runs. It only turns, which takes nothing from a page that is busy. */
export function BusySign() {
  const t = useTexts();
  return <CircularProgress disableShrink size={20} aria-label={t.general.loading} sx={{ mr: 0.25, flexShrink: 0 }} />;
}
