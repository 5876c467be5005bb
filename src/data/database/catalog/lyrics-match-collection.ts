import { t } from '../../../i18n/texts';
import { lyricsMatchSchema } from '../schemas/lyrics-match-schema';
import { databaseCollection } from './database-collection';
import { showFields } from './value-texts';

export const lyricsMatchCollection = databaseCollection(lyricsMatchSchema, {
  titleOf: (match) => `${t.databaseViewer.lyricsMatch} #${match.id}`,
  subtitleOf: (match) => match.trackUniqueKey,
  sectionsOf: (match) => [
    { title: t.databaseViewer.basicInfo, entries: showFields(match, 'id', 'trackUniqueKey') },
    {
      title: t.databaseViewer.lyricsInfo,
      entries: { ...showFields(match, 'lyricsSource', 'externalId', 'isPicked'), offsetMs: `${match.offsetMs}ms` },
    },
    { title: t.databaseViewer.timestamps, entries: showFields(match, 'matchedAt') },
  ],
});
