import type { StoredRecord } from '../models/stored-record';
import type { CollectionSchema } from './collection-schema';
import { accountSchema } from './schemas/account-schema';
import { downloadTaskSchema } from './schemas/download-task-schema';
import { lyricsMatchSchema } from './schemas/lyrics-match-schema';
import { lyricsTitleParseCacheSchema } from './schemas/lyrics-title-parse-cache-schema';
import { playHistorySchema } from './schemas/play-history-schema';
import { playQueueSchema } from './schemas/play-queue-schema';
import { playlistSchema } from './schemas/playlist-schema';
import { radioStationSchema } from './schemas/radio-station-schema';
import { searchHistorySchema } from './schemas/search-history-schema';
import { settingsSchema } from './schemas/settings-schema';
import { trackSchema } from './schemas/track-schema';

export const qorDatabaseSchemas: readonly CollectionSchema<StoredRecord>[] = [
  trackSchema,
  playlistSchema,
  playQueueSchema,
  playHistorySchema,
  settingsSchema,
  searchHistorySchema,
  downloadTaskSchema,
  radioStationSchema,
  lyricsMatchSchema,
  lyricsTitleParseCacheSchema,
  accountSchema,
];
