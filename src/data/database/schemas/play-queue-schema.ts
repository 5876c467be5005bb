import { loopModes, PlayQueue } from '../../models/play-queue';
import { collectionSchema } from '../collection-schema';
import { date, flag, integer, list, oneOf, optional, real, text } from '../property';

export const playQueueSchema = collectionSchema<PlayQueue>({
  name: 'PlayQueue',
  create: (fields) => new PlayQueue(fields),
  properties: {
    trackIds: list(integer),
    currentIndex: integer,
    lastPositionMs: integer,
    isShuffleEnabled: flag,
    loopMode: oneOf(loopModes, 'none'),
    originalOrder: optional(list(integer)),
    lastVolume: real,
    lastUpdated: optional(date),
    isMixMode: flag,
    mixPlaylistId: optional(text),
    mixSeedVideoId: optional(text),
    mixTitle: optional(text),
  },
  computed: ({ currentTrackId, hasNext, hasPrevious, isEmpty, isNotEmpty, length }) => ({
    currentTrackId,
    hasNext,
    hasPrevious,
    isEmpty,
    isNotEmpty,
    length,
  }),
});
