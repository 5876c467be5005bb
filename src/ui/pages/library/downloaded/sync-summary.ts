import { t } from '../../../../i18n/texts';
import type { SyncResult } from '../../../../services/download/folder/download-path-sync-service';

export function syncSummary({ added, removed }: SyncResult): string {
  const { syncComplete, syncAdded, syncRemoved, syncNoChanges } = t.library.downloadedPage;
  const changes = [added > 0 && syncAdded({ n: added }), removed > 0 && syncRemoved({ n: removed })];
  return `${syncComplete}: ${changes.filter(Boolean).join(', ') || syncNoChanges}`;
}
