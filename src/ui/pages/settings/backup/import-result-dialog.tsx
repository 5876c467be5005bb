import CheckCircleIcon from '@mui/icons-material/CheckCircle';
import WarningIcon from '@mui/icons-material/Warning';
import { Alert, AlertTitle, Button, DialogActions, DialogContent, DialogTitle, Typography } from '@mui/material';
import { useTexts } from '../../../../i18n/use-texts';
import type { ImportResult } from '../../../../services/backup/backup-import';
import type { OpenDialog } from '../../../widgets/dialogs/dialog-host';
import { ModalDialog } from '../../../widgets/dialogs/modal-dialog';

const KINDS = ['playlists', 'tracks', 'playHistory', 'searchHistory', 'radioStations', 'lyricsMatches'] as const;

export function ImportResultDialog({ result, ...dialog }: OpenDialog<never> & { readonly result: ImportResult }) {
  const t = useTexts();
  const { success, result: texts } = t.settings.backup.import;
  const lines = [
    ...KINDS.map((kind) =>
      texts[`${kind}Imported`]({ imported: result[`${kind}Imported`], skipped: result[`${kind}Skipped`] }),
    ),
    result.settingsImported ? texts.settingsImported : texts.settingsSkipped,
  ];
  const hasErrors = result.errors.length > 0;
  return (
    <ModalDialog {...dialog} maxWidth="xs">
      <DialogTitle sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
        {hasErrors ? <WarningIcon color="warning" /> : <CheckCircleIcon color="success" />}
        {success}
      </DialogTitle>
      <DialogContent sx={{ pb: 0 }}>
        {lines.map((line) => (
          <Typography key={line} variant="body2" sx={{ py: 0.25 }}>
            {line}
          </Typography>
        ))}
        {result.aiKeyDropped && (
          <Alert severity="warning" sx={{ mt: 2 }}>
            {texts.aiKeyDropped}
          </Alert>
        )}
        {hasErrors && (
          <Alert severity="error" sx={{ mt: 2, whiteSpace: 'pre-line', overflowWrap: 'anywhere' }}>
            <AlertTitle>{texts.errors}</AlertTitle>
            {result.errors.join('\n')}
          </Alert>
        )}
      </DialogContent>
      <DialogActions>
        <Button variant="contained" onClick={() => dialog.close()}>
          {t.general.confirm}
        </Button>
      </DialogActions>
    </ModalDialog>
  );
}
