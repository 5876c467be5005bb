import { t } from '../../../i18n/texts';
import { searchHistorySchema } from '../schemas/search-history-schema';
import { databaseCollection } from './database-collection';
import { showFields } from './value-texts';

export const searchHistoryCollection = databaseCollection(
  searchHistorySchema,
  {
    titleOf: (search) => search.query,
    subtitleOf: (search) => `ID: ${search.id}`,
    sectionsOf: (search) => [
      { title: t.databaseViewer.searchHistory, entries: showFields(search, 'id', 'query', 'timestamp') },
    ],
  },
  'timestamp DESC, id DESC',
);
