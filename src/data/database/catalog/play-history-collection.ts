import { t } from '../../../i18n/texts';
import { playHistorySchema } from '../schemas/play-history-schema';
import { databaseCollection } from './database-collection';
import { showFields, showMinute, showUrl } from './value-texts';

export const playHistoryCollection = databaseCollection(
  playHistorySchema,
  {
    titleOf: (play) => play.title,
    subtitleOf: (play) => `ID: ${play.id} | ${showMinute(play.playedAt)}`,
    sectionsOf: (play) => [
      {
        title: t.databaseViewer.basicInfo,
        entries: showFields(play, 'id', 'sourceId', 'sourceType', 'cid', 'pageNum', 'trackKey'),
      },
      {
        title: t.databaseViewer.mediaInfo,
        entries: {
          ...showFields(play, 'title', 'parentTitle', 'artist', 'durationMs', 'formattedDuration'),
          thumbnailUrl: showUrl(play.thumbnailUrl),
        },
      },
      { title: t.databaseViewer.playbackTime, entries: showFields(play, 'playedAt') },
    ],
  },
  'playedAt DESC, id DESC',
);
