import { t } from '../../../i18n/texts';
import { radioStationSchema } from '../schemas/radio-station-schema';
import { databaseCollection } from './database-collection';
import { showFields, showUrl } from './value-texts';

export const radioStationCollection = databaseCollection(radioStationSchema, {
  titleOf: (station) => station.title,
  subtitleOf: (station) => `ID: ${station.id} | ${station.sourceType}`,
  sectionsOf: (station) => [
    {
      title: t.databaseViewer.basicInfo,
      entries: {
        ...showFields(station, 'id', 'uniqueKey'),
        url: showUrl(station.url),
        ...showFields(station, 'title', 'sourceType', 'sourceId'),
      },
    },
    {
      title: t.databaseViewer.streamerInfo,
      entries: { ...showFields(station, 'hostName', 'hostUid'), hostAvatarUrl: showUrl(station.hostAvatarUrl) },
    },
    { title: t.databaseViewer.mediaInfo, entries: { thumbnailUrl: showUrl(station.thumbnailUrl) } },
    { title: t.databaseViewer.sortAndFavorite, entries: showFields(station, 'sortOrder', 'isFavorite') },
    { title: t.databaseViewer.timestamps, entries: showFields(station, 'createdAt', 'lastPlayedAt') },
  ],
});
