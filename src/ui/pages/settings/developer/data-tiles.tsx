import DeleteForeverIcon from '@mui/icons-material/DeleteForever';
import ErrorIcon from '@mui/icons-material/ErrorOutlineRounded';
import InfoIcon from '@mui/icons-material/InfoOutlined';
import { Box } from '@mui/material';
import { useState } from 'react';
import { failureMessage, userMessageFor } from '../../../../core/errors/user-message';
import { formatBytes } from '../../../../core/formatting/bytes';
import { Logger } from '../../../../core/logging/logger';
import { toastServiceProvider } from '../../../../core/toasts/toast-service';
import { useTexts } from '../../../../i18n/use-texts';
import { resetAllData } from '../../../../providers/developer/reset-all-data';
import { databaseInfoProvider, memoryInfoProvider } from '../../../../providers/developer/usage-figures';
import { dataOf } from '../../../../state/async-value';
import { useContainer, useWatch } from '../../../../state/react';
import { useIsMounted } from '../../../handlers/use-is-mounted';
import { showConfirmDestructiveDialog } from '../../../widgets/dialogs/confirm-dialog';
import { useDialogs } from '../../../widgets/dialogs/dialog-host';
import { BusySign } from '../tiles/busy-sign';
import { TILE, Tile, TileLabel } from '../tiles/tile';

const log = new Logger('DevOptions');

export function DatabaseInfoTile() {
  const t = useTexts();
  const texts = t.settings.developerOptions;
  const reading = useWatch(databaseInfoProvider);
  const info = dataOf(reading);
  const figures = info ? texts.dbInfoDetail({ ...info, size: formatBytes(info.bytes) }) : t.general.loading;
  return (
    <Box sx={{ ...TILE, whiteSpace: 'pre-line' }}>
      {reading.status === 'error' ? (
        <TileLabel
          Icon={ErrorIcon}
          title={texts.dbInfo}
          subtitle={texts.dbInfoError({ error: userMessageFor(reading.error) })}
        />
      ) : (
        <TileLabel Icon={InfoIcon} title={texts.dbInfo} subtitle={figures} />
      )}
    </Box>
  );
}

export function ResetDataTile() {
  const texts = useTexts().settings.developerOptions;
  const container = useContainer();
  const dialogs = useDialogs();
  const isMounted = useIsMounted();
  const [isBusy, setIsBusy] = useState(false);

  async function reset() {
    const step = { title: texts.confirmReset, content: texts.resetWarning, confirmLabel: texts.confirmReset };
    if (!(await showConfirmDestructiveDialog(dialogs, step)) || !isMounted()) return;
    const toasts = container.read(toastServiceProvider);
    toasts.showInfo(texts.resetting);
    setIsBusy(true);
    try {
      await resetAllData(container);
      if (isMounted()) toasts.showSuccess(texts.resetDone, 5000);
    } catch (error) {
      const reason = failureMessage(log, 'Resetting the database failed', error);
      if (isMounted()) toasts.showError(texts.resetFailed({ error: reason }));
    }
    setIsBusy(false);
    container.invalidate(databaseInfoProvider);
    container.invalidate(memoryInfoProvider);
  }

  return (
    <Box sx={{ color: 'error.main', '& .MuiListItemIcon-root': { color: 'inherit' } }}>
      <Tile
        Icon={DeleteForeverIcon}
        title={texts.resetAllData}
        subtitle={texts.resetSubtitle}
        isBusy={isBusy}
        trailing={isBusy ? <BusySign /> : null}
        onClick={reset}
      />
    </Box>
  );
}
