import { PlayHistory } from '../../models/play-history';
import { collectionSchema } from '../collection-schema';
import { date, integer, optional, text } from '../property';

export const playHistorySchema = collectionSchema<PlayHistory>({
  name: 'PlayHistory',
  create: (fields) => new PlayHistory(fields),
  properties: {
    sourceId: text,
    sourceType: text,
    cid: optional(integer),
    pageNum: optional(integer),
    title: text,
    parentTitle: optional(text),
    artist: optional(text),
    durationMs: optional(integer),
    thumbnailUrl: optional(text),
    playedAt: date,
  },
  computed: ({ trackKey, formattedDuration }) => ({ trackKey, formattedDuration }),
  columns: { playedAt: 'plain', trackKey: 'plain', durationMs: 'plain' },
  companions: [
    // Statistics and the IDs of recent plays are read from these indexes alone, without reading the rows.
    'CREATE INDEX IF NOT EXISTS PlayHistory_plays ON PlayHistory (playedAt, trackKey, durationMs)',
    'CREATE INDEX IF NOT EXISTS PlayHistory_tracks ON PlayHistory (trackKey, playedAt)',
  ],
});
