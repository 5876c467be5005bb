import { expect, it } from 'vitest';
import { type DownloadStatus, DownloadTask } from '../../../../data/models/download-task';
import { buildRows } from './download-rows';

it.each<[DownloadStatus[], string]>([
  [['pending'], 'downloading:0 [] pending:1 0'],
  [['downloading', 'downloading', 'downloading'], 'downloading:3 [0,1]'],
  [['completed', 'failed', 'paused', 'completed'], 'paused:1 2 failed:1 1 completed:2 0 3'],
])('lists %j in two slots as %s', (statuses, expected) => {
  const tasks = statuses.map((status, id) => new DownloadTask({ id, trackId: 1, status }));
  const rows = buildRows(tasks, 2).map((row) => {
    if (row.type === 'header') return `${row.status}:${row.count}`;
    return row.type === 'task' ? row.task.id : `[${row.tasks.map(({ id }) => id)}]`;
  });
  expect(rows.join(' ')).toBe(expected);
});
