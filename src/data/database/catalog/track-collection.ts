import { t } from '../../../i18n/texts';
import { trackSchema } from '../schemas/track-schema';
import { databaseCollection } from './database-collection';
import { showFields, showUrl } from './value-texts';

export const trackCollection = databaseCollection(trackSchema, {
  titleOf: (track) => track.title,
  subtitleOf: (track) => `ID: ${track.id}`,
  sectionsOf: (track, now) => {
    const { playlistInfo, allPlaylistIds, allDownloadPaths } = track;
    const downloads = playlistInfo.map(
      (info, index) =>
        `[${index}] playlistId=${info.playlistId}, name="${info.playlistName}"\n    path: ${info.downloadPath}`,
    );
    const paths = allDownloadPaths.map((path, index) => `[${index}] ${path}`);
    return [
      {
        title: t.databaseViewer.basicInfo,
        entries: showFields(
          track,
          'id',
          'sourceId',
          'sourceType',
          'title',
          'artist',
          'ownerId',
          'channelId',
          'durationMs',
        ),
      },
      {
        title: t.databaseViewer.mediaInfo,
        entries: {
          thumbnailUrl: showUrl(track.thumbnailUrl),
          audioUrl: showUrl(track.audioUrl),
          ...showFields(track, 'audioUrlExpiry'),
          hasValidAudioUrl: String(track.hasValidAudioUrl(now)),
        },
      },
      { title: t.databaseViewer.availability, entries: showFields(track, 'isAvailable', 'isVip', 'unavailableReason') },
      {
        title: t.databaseViewer.cacheAndDownload,
        entries: {
          [`playlistInfo (${playlistInfo.length})`]: downloads.join('\n\n') || '[]',
          allPlaylistIds: allPlaylistIds.join(', ') || '[]',
          [`allDownloadPaths (${paths.length})`]: paths.join('\n') || '[]',
          ...showFields(track, 'hasAnyDownload'),
        },
      },
      {
        title: t.databaseViewer.partInfo,
        entries: showFields(track, 'cid', 'bilibiliAid', 'pageNum', 'pageCount', 'parentTitle', 'isPartOfMultiPage'),
      },
      { title: t.databaseViewer.importOrigin, entries: showFields(track, 'originalSongId', 'originalSource') },
      { title: t.databaseViewer.timestamps, entries: showFields(track, 'createdAt', 'updatedAt') },
      {
        title: 'Computed',
        entries: showFields(track, 'uniqueKey', 'groupKey', 'sourcePageKey', 'formattedDuration'),
      },
    ];
  },
});
