import { LyricsTitleParseCache } from '../../models/lyrics-title-parse-cache';
import { collectionSchema } from '../collection-schema';
import { date, optional, real, text } from '../property';

export const lyricsTitleParseCacheSchema = collectionSchema<LyricsTitleParseCache>({
  name: 'LyricsTitleParseCache',
  create: (fields) => new LyricsTitleParseCache(fields),
  properties: {
    trackUniqueKey: text,
    sourceType: text,
    parsedTrackName: text,
    parsedArtistName: optional(text),
    confidence: real,
    provider: text,
    model: text,
    createdAt: date,
    updatedAt: date,
  },
  columns: { trackUniqueKey: 'replacing' },
});
