import { Button, DialogActions, DialogContent, DialogTitle, Typography } from '@mui/material';
import { formatLogTime, type LogEntry } from '../../../../../core/logging/log-entry';
import { useTexts } from '../../../../../i18n/use-texts';
import { MONOSPACE } from '../../../../theme/app-theme';
import type { OpenDialog } from '../../../../widgets/dialogs/dialog-host';
import { ModalDialog } from '../../../../widgets/dialogs/modal-dialog';
import { useCopy } from './log-actions';

export function LogDetailDialog({ entry, ...dialog }: OpenDialog<never> & { readonly entry: LogEntry }) {
  const t = useTexts();
  const texts = t.logViewer;
  const copy = useCopy();
  const { level, tag, message, error, stackTrace } = entry;
  const facts = [`${texts.time}: ${formatLogTime(entry)}`, `${texts.level}: ${level}`, `${texts.tag}: ${tag}`];

  const copyAll = () => {
    const lines = [...facts, `${texts.message}: ${message}`];
    if (error !== null) lines.push(`${texts.error}: ${error}`);
    if (stackTrace !== null) lines.push(`${texts.stackTrace}:`, stackTrace);
    void copy(`${lines.join('\n')}\n`, texts.copiedToClipboard);
    dialog.close();
  };
  return (
    <ModalDialog {...dialog} maxWidth="md">
      <DialogTitle>{texts.logDetail}</DialogTitle>
      <DialogContent tabIndex={0} sx={{ whiteSpace: 'pre-wrap', overflowWrap: 'anywhere', typography: 'body2' }}>
        {facts.join('\n')}
        <Label>{texts.message}</Label>
        {message}
        {error !== null && <Label>{texts.error}</Label>}
        {error}
        {stackTrace !== null && <Label>{texts.stackTrace}</Label>}
        <Typography sx={{ fontFamily: MONOSPACE, fontSize: 11 }}>{stackTrace}</Typography>
      </DialogContent>
      <DialogActions>
        <Button onClick={copyAll}>{texts.copy}</Button>
        <Button onClick={() => dialog.close()}>{t.general.close}</Button>
      </DialogActions>
    </ModalDialog>
  );
}

function Label({ children }: { children: string }) {
  return (
    <Typography variant="body2" component="h3" sx={{ mt: 1.5, fontWeight: 700 }}>
      {children}:
    </Typography>
  );
}
