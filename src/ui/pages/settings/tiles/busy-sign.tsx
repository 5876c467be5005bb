import { CircularProgress } from '@mui/material';
import { useTexts } from '../../../../i18n/use-texts';

/**
 * Replaces a chevron or a label while an action runs. The spinner only rotates, because animating its length would slow
 * down a busy page.
 */
export function BusySign() {
  const t = useTexts();
  return <CircularProgress disableShrink size={20} aria-label={t.general.loading} sx={{ mr: 0.25, flexShrink: 0 }} />;
}
