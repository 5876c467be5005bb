import { t } from '../../../i18n/texts';
import { lyricsTitleParseCacheSchema } from '../schemas/lyrics-title-parse-cache-schema';
import { databaseCollection } from './database-collection';
import { showDecimals, showFields } from './value-texts';

export const lyricsTitleParseCacheCollection = databaseCollection(lyricsTitleParseCacheSchema, {
  titleOf: (parsed) => parsed.parsedTrackName,
  subtitleOf: (parsed) => `ID: ${parsed.id} | ${parsed.trackUniqueKey}`,
  sectionsOf: (parsed) => [
    { title: t.databaseViewer.basicInfo, entries: showFields(parsed, 'id', 'trackUniqueKey', 'sourceType') },
    {
      title: 'Parsed Result',
      entries: {
        ...showFields(parsed, 'parsedTrackName', 'parsedArtistName'),
        confidence: showDecimals(parsed.confidence, 3),
        ...showFields(parsed, 'provider', 'model'),
      },
    },
    { title: t.databaseViewer.timestamps, entries: showFields(parsed, 'createdAt', 'updatedAt') },
  ],
});
