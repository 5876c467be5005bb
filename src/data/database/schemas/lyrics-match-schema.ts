import { LyricsMatch } from '../../models/lyrics-match';
import { collectionSchema } from '../collection-schema';
import { date, flag, integer, text } from '../property';

export const lyricsMatchSchema = collectionSchema<LyricsMatch>({
  name: 'LyricsMatch',
  create: (fields) => new LyricsMatch(fields),
  properties: {
    trackUniqueKey: text,
    lyricsSource: text,
    externalId: text,
    offsetMs: integer,
    matchedAt: date,
    isPicked: flag,
  },
  columns: { trackUniqueKey: 'replacing' },
});
