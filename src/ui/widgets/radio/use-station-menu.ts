import DeleteIcon from '@mui/icons-material/Delete';
import { Logger } from '../../../core/logging/logger';
import { toastServiceProvider } from '../../../core/toasts/toast-service';
import type { RadioStation } from '../../../data/models/radio-station';
import { useTexts } from '../../../i18n/use-texts';
import { radioControllerProvider } from '../../../providers/radio/radio-controller';
import { useContainer } from '../../../state/react';
import { showConfirmDestructiveDialog } from '../dialogs/confirm-dialog';
import { useDialogs } from '../dialogs/dialog-host';
import type { ActionMenuProps } from '../menus/action-menu';

const log = new Logger('Radio');

/** For the `ContextMenuRegion` around a station's card. */
export function useStationMenu({ id, title }: RadioStation): ActionMenuProps<'delete'> {
  const t = useTexts();
  const dialogs = useDialogs();
  const container = useContainer();
  const remove = async () => {
    const step = {
      title: t.radio.deleteStation,
      content: t.radio.deleteConfirm({ title }),
      confirmLabel: t.radio.delete,
    };
    if (!(await showConfirmDestructiveDialog(dialogs, step))) return;
    const toasts = container.read(toastServiceProvider);
    try {
      await container.read(radioControllerProvider.notifier).deleteStation(id);
      toasts.showSuccess(t.radio.stationDeleted);
    } catch (error) {
      toasts.showFailure(log, error);
    }
  };
  return {
    actions: () => [{ id: 'delete', icon: DeleteIcon, label: t.radio.deleteStation, destructive: true }],
    onSelect: () => void remove(),
  };
}
