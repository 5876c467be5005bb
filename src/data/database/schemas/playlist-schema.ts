import { Playlist } from '../../models/playlist';
import { collectionSchema } from '../collection-schema';
import { date, flag, integer, list, optional, text } from '../property';

export const playlistSchema = collectionSchema<Playlist>({
  name: 'Playlist',
  create: (fields) => new Playlist(fields),
  properties: {
    name: text,
    description: optional(text),
    coverUrl: optional(text),
    hasCustomCover: flag,
    sourceUrl: optional(text),
    importSourceType: optional(text),
    refreshIntervalHours: optional(integer),
    lastRefreshed: optional(date),
    notifyOnUpdate: flag,
    ownerName: optional(text),
    ownerUserId: optional(text),
    useAuthForRefresh: flag,
    accountUserId: optional(text),
    isMix: flag,
    mixPlaylistId: optional(text),
    mixSeedVideoId: optional(text),
    trackIds: list(integer),
    createdAt: date,
    updatedAt: optional(date),
    sortOrder: integer,
  },
  computed: (playlist, now) => ({
    isImported: playlist.isImported,
    needsRefresh: playlist.needsRefresh(now),
    trackCount: playlist.trackCount,
  }),
  columns: { name: 'unique', sortOrder: 'indexed', sourceUrl: 'plain' },
});
