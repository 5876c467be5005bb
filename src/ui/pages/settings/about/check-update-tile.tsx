import SystemUpdateIcon from '@mui/icons-material/SystemUpdateAlt';
import { Box } from '@mui/material';
import { toastServiceProvider } from '../../../../core/toasts/toast-service';
import { useTexts } from '../../../../i18n/use-texts';
import type { Texts } from '../../../../i18n/zh-cn';
import { hasUpdateSourceProvider, type UpdateState, updateProvider } from '../../../../providers/system/update';
import { dataOf } from '../../../../state/async-value';
import { useContainer, useWatch } from '../../../../state/react';
import { useIsMounted } from '../../../handlers/use-is-mounted';
import { useDialogs } from '../../../widgets/dialogs/dialog-host';
import { BusySign } from '../tiles/busy-sign';
import { TILE, Tile, TileLabel } from '../tiles/tile';
import { UpdateDialog } from './update-dialog';

export function CheckUpdateTile() {
  const texts = useTexts().settings.update;
  const container = useContainer();
  const dialogs = useDialogs();
  const isMounted = useIsMounted();
  const hasSource = useWatch(hasUpdateSourceProvider, dataOf);
  const state = useWatch(updateProvider);

  async function check() {
    await container.read(updateProvider.notifier).checkForUpdate();
    if (!isMounted()) return;
    const { status, updateInfo, errorMessage } = container.read(updateProvider);
    const toasts = container.read(toastServiceProvider);
    if (status === 'upToDate') toasts.showInfo(texts.upToDate);
    else if (status === 'error') toasts.showError(errorMessage ?? texts.checkFailed);
    else if (status === 'updateAvailable' && updateInfo) {
      await dialogs.open((dialog) => <UpdateDialog {...dialog} info={updateInfo} />);
    }
  }

  if (hasSource === false) {
    return (
      <Box sx={TILE}>
        <TileLabel Icon={SystemUpdateIcon} title={texts.title} subtitle={texts.noSource} />
      </Box>
    );
  }
  const isChecking = state.status === 'checking';
  return (
    <Tile
      Icon={SystemUpdateIcon}
      title={texts.title}
      subtitle={subtitleOf(state, texts)}
      isBusy={isChecking}
      trailing={isChecking ? <BusySign /> : undefined}
      onClick={check}
    />
  );
}

function subtitleOf({ status, updateInfo }: UpdateState, texts: Texts['settings']['update']): string {
  switch (status) {
    case 'checking':
    case 'upToDate':
    case 'error':
      return texts[status];
    case 'updateAvailable':
      return texts.available({ version: updateInfo?.tagName ?? '' });
    default:
      return texts.checkGitHub;
  }
}
