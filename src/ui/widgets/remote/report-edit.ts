import { Logger } from '../../../core/logging/logger';
import type { ToastService } from '../../../core/toasts/toast-service';
import { t } from '../../../i18n/texts';
import type { RemotePlaylistEditResult } from '../../../services/library/remote/edit-result';

const log = new Logger('RemotePlaylist');

export function reportRemotePlaylistEditResult(
  toasts: ToastService,
  result: RemotePlaylistEditResult,
  success: string,
): void {
  const [failure] = result.failures;
  if (failure && result.hasChanges) {
    const { addedCount, removedCount, failedCount } = result.summary;
    const done = addedCount + removedCount;
    toasts.showWarning(t.addToPlaylistDialog.partiallyCompleted({ success: done, total: done + failedCount }));
  } else if (failure) {
    toasts.showFailure(log, failure.error);
  } else if (result.hasChanges) {
    toasts.showSuccess(success);
  } else {
    toasts.showInfo(t.remote.noChanges);
  }
}
