import type { SvgIconComponent } from '@mui/icons-material';
import HistoryIcon from '@mui/icons-material/History';
import LyricsIcon from '@mui/icons-material/LyricsOutlined';
import QueueMusicIcon from '@mui/icons-material/QueueMusic';
import RadioIcon from '@mui/icons-material/Radio';
import SearchIcon from '@mui/icons-material/Search';
import SettingsIcon from '@mui/icons-material/SettingsOutlined';
import { Box, Button, Checkbox, DialogActions, DialogContent, DialogTitle, Typography } from '@mui/material';
import { useState } from 'react';
import { failureMessage } from '../../../../core/errors/user-message';
import { formatLocalTime } from '../../../../core/formatting/local-time';
import { Logger } from '../../../../core/logging/logger';
import { toastServiceProvider } from '../../../../core/toasts/toast-service';
import { useTexts } from '../../../../i18n/use-texts';
import { reloadAfterRestore } from '../../../../providers/system/reload-after-restore';
import { EVERYTHING, type ImportChoices, type ImportResult } from '../../../../services/backup/backup-import';
import { backupServiceProvider } from '../../../../services/backup/backup-service';
import type { BackupData } from '../../../../services/backup/format/backup-data';
import { useContainer } from '../../../../state/react';
import { RADIUS } from '../../../theme/layout';
import type { OpenDialog } from '../../../widgets/dialogs/dialog-host';
import { ModalDialog } from '../../../widgets/dialogs/modal-dialog';
import { BusySign } from '../tiles/busy-sign';
import { LABEL_TILE } from '../tiles/tile';

const log = new Logger('Backup');

const KINDS = [
  { kind: 'playlists', choice: 'includePlaylists', Icon: QueueMusicIcon },
  { kind: 'playHistory', choice: 'includePlayHistory', Icon: HistoryIcon },
  { kind: 'searchHistory', choice: 'includeSearchHistory', Icon: SearchIcon },
  { kind: 'radioStations', choice: 'includeRadioStations', Icon: RadioIcon },
  { kind: 'lyricsMatches', choice: 'includeLyricsMatches', Icon: LyricsIcon },
] as const;

/**
 * Lets the user choose what to import. Kinds of data that the backup lacks have no row, but stay selected. Otherwise, a
 * backup without playlists would be imported without its tracks.
 */
export function ImportPreviewDialog({ data, ...dialog }: OpenDialog<ImportResult> & { readonly data: BackupData }) {
  const t = useTexts();
  const texts = t.settings.backup.import;
  const container = useContainer();
  const [choices, setChoices] = useState(EVERYTHING);
  const [isImporting, setIsImporting] = useState(false);

  async function doImport() {
    setIsImporting(true);
    try {
      const result = await container.read(backupServiceProvider).importData(data, choices);
      reloadAfterRestore(container, result);
      dialog.close(result);
    } catch (error) {
      setIsImporting(false);
      const reason = failureMessage(log, 'Backup import failed', error);
      container.read(toastServiceProvider).showError(texts.failed({ error: reason }));
    }
  }

  const checkable = (choice: keyof ImportChoices) => ({
    isChecked: choices[choice],
    isDisabled: isImporting,
    onChange: (isChecked: boolean) => setChoices({ ...choices, [choice]: isChecked }),
  });

  return (
    <ModalDialog {...dialog} close={() => isImporting || dialog.close()} maxWidth="xs">
      <DialogTitle>{texts.preview}</DialogTitle>
      <DialogContent sx={{ pb: 0 }}>
        <Typography variant="body2" color="textSecondary">
          {texts.previewSubtitle}
        </Typography>
        <Box sx={{ my: 2, p: 1.5, borderRadius: RADIUS.md, bgcolor: 'surfaceContainerHighest' }}>
          <Fact label={t.settings.backup.exportedAt} value={toTheMinute(data.exportedAt)} />
          <Fact label={t.settings.backup.appVersion} value={data.appVersion} />
        </Box>
        {KINDS.filter(({ kind }) => data[kind].length > 0).map(({ kind, choice, Icon }) => (
          <CheckableRow key={kind} Icon={Icon} label={texts[kind]} count={data[kind].length} {...checkable(choice)} />
        ))}
        {data.settings && (
          <CheckableRow Icon={SettingsIcon} label={texts.importSettings} {...checkable('includeSettings')} />
        )}
      </DialogContent>
      <DialogActions>
        <Button disabled={isImporting} onClick={() => dialog.close()}>
          {t.general.cancel}
        </Button>
        <Button variant="contained" loading={isImporting} loadingIndicator={<BusySign />} onClick={doImport}>
          {texts.confirm}
        </Button>
      </DialogActions>
    </ModalDialog>
  );
}

function toTheMinute(date: Date): string {
  return formatLocalTime(date).replace(/T(\d\d:\d\d).*/, ' $1');
}

function Fact({ label, value }: { label: string; value: string }) {
  return (
    <Typography variant="body2" sx={{ py: 0.25, display: 'flex', justifyContent: 'space-between', gap: 2 }}>
      <Box component="span" sx={{ flexShrink: 0, color: 'text.secondary' }}>
        {label}
      </Box>
      <Box component="span" sx={{ overflowWrap: 'anywhere' }}>
        {value}
      </Box>
    </Typography>
  );
}

interface CheckableRowProps {
  readonly Icon: SvgIconComponent;
  readonly label: string;
  readonly count?: number;
  readonly isChecked: boolean;
  readonly isDisabled: boolean;
  readonly onChange: (isChecked: boolean) => void;
}

function CheckableRow({ Icon, label, count, isChecked, isDisabled, onChange }: CheckableRowProps) {
  return (
    <Box component="label" sx={{ ...LABEL_TILE, minHeight: 44, gap: 1, py: 0, pl: 0, pr: 1.5 }}>
      <Checkbox checked={isChecked} disabled={isDisabled} onChange={(_, checked) => onChange(checked)} />
      <Icon color="action" fontSize="small" />
      <Typography variant="body2" sx={{ flex: 1 }}>
        {label}
      </Typography>
      <Typography variant="body2" sx={{ fontWeight: 700 }}>
        {count}
      </Typography>
    </Box>
  );
}
