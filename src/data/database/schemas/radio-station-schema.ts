import { RadioStation } from '../../models/radio-station';
import { collectionSchema } from '../collection-schema';
import { date, flag, integer, optional, text } from '../property';

export const radioStationSchema = collectionSchema<RadioStation>({
  name: 'RadioStation',
  create: (fields) => new RadioStation(fields),
  properties: {
    url: text,
    title: text,
    thumbnailUrl: optional(text),
    hostName: optional(text),
    hostAvatarUrl: optional(text),
    hostUid: optional(integer),
    sourceType: text,
    sourceId: text,
    sortOrder: integer,
    createdAt: date,
    lastPlayedAt: optional(date),
    isFavorite: flag,
  },
  computed: ({ uniqueKey }) => ({ uniqueKey }),
  columns: { url: 'unique', sortOrder: 'indexed', sourceId: 'indexed', sourceType: 'plain' },
});
