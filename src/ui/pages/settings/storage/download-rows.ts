import type { DownloadStatus, DownloadTask } from '../../../../data/models/download-task';

export type DownloadListRow = { readonly key: string } & (
  | { readonly type: 'header'; readonly status: DownloadStatus; readonly count: number }
  | { readonly type: 'slots'; readonly tasks: readonly DownloadTask[] }
  | { readonly type: 'task'; readonly task: DownloadTask }
);

/** The tasks by their status. Those that run stand in slots, which stay while empty, so that nothing below jumps. */
export function buildRows(tasks: readonly DownloadTask[], slotCount: number): DownloadListRow[] {
  const having = (status: DownloadStatus) => tasks.filter((task) => task.status === status);
  const header = (status: DownloadStatus, count: number) => ({ type: 'header', key: status, status, count }) as const;
  const rows: DownloadListRow[] = [];

  const running = having('downloading');
  if (running.length > 0 || tasks.some((task) => task.isPending)) {
    rows.push(header('downloading', running.length), {
      type: 'slots',
      key: 'slots',
      tasks: running.slice(0, slotCount),
    });
  }
  for (const status of ['pending', 'paused', 'failed', 'completed'] as const) {
    const section = having(status);
    if (section.length > 0) rows.push(header(status, section.length));
    for (const task of section) rows.push({ type: 'task', key: `task-${task.id}`, task });
  }
  return rows;
}
