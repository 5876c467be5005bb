import { SearchHistory } from '../../models/search-history';
import { collectionSchema } from '../collection-schema';
import { date, text } from '../property';

export const searchHistorySchema = collectionSchema<SearchHistory>({
  name: 'SearchHistory',
  create: (fields) => new SearchHistory(fields),
  properties: { query: text, timestamp: date },
  columns: { query: 'indexed', timestamp: 'indexed' },
});
