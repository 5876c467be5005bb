import { DownloadTask, downloadStatuses } from '../../models/download-task';
import { collectionSchema } from '../collection-schema';
import { date, integer, oneOf, optional, real, text } from '../property';

export const downloadTaskSchema = collectionSchema<DownloadTask>({
  name: 'DownloadTask',
  create: (fields) => new DownloadTask(fields),
  properties: {
    trackId: integer,
    playlistId: optional(integer),
    playlistName: optional(text),
    savePath: optional(text),
    status: oneOf(downloadStatuses, 'pending'),
    progress: real,
    downloadedBytes: integer,
    totalBytes: optional(integer),
    errorMessage: optional(text),
    tempFilePath: optional(text),
    priority: integer,
    createdAt: date,
    completedAt: optional(date),
  },
  columns: { status: 'indexed', priority: 'indexed', savePath: 'indexed' },
});
