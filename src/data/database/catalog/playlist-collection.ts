import { t } from '../../../i18n/texts';
import { playlistSchema } from '../schemas/playlist-schema';
import { databaseCollection } from './database-collection';
import { showFields, showIds, showUrl } from './value-texts';

export const playlistCollection = databaseCollection(playlistSchema, {
  titleOf: (playlist) => playlist.name,
  subtitleOf: (playlist) => `ID: ${playlist.id}`,
  sectionsOf: (playlist, now) => [
    { title: t.databaseViewer.basicInfo, entries: showFields(playlist, 'id', 'name', 'description') },
    {
      title: t.databaseViewer.cover,
      entries: { coverUrl: showUrl(playlist.coverUrl), ...showFields(playlist, 'hasCustomCover') },
    },
    {
      title: t.databaseViewer.importSettings,
      entries: {
        ...showFields(playlist, 'isImported'),
        sourceUrl: showUrl(playlist.sourceUrl),
        ...showFields(playlist, 'importSourceType', 'refreshIntervalHours', 'lastRefreshed', 'notifyOnUpdate'),
        needsRefresh: String(playlist.needsRefresh(now)),
        ...showFields(playlist, 'ownerName', 'ownerUserId', 'useAuthForRefresh'),
      },
    },
    { title: 'Mix 播放列表', entries: showFields(playlist, 'isMix', 'mixPlaylistId', 'mixSeedVideoId') },
    {
      title: t.databaseViewer.trackList,
      entries: { ...showFields(playlist, 'trackCount'), trackIds: showIds(playlist.trackIds) },
    },
    { title: t.databaseViewer.sortAndTime, entries: showFields(playlist, 'sortOrder', 'createdAt', 'updatedAt') },
  ],
});
