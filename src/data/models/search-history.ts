import { type InitialFields, setFields } from './initial-fields';
import { unsavedId } from './stored-record';

export class SearchHistory {
  id = unsavedId;
  query: string;
  timestamp = new Date();

  constructor(fields: InitialFields<SearchHistory, 'query'>) {
    this.query = fields.query;
    setFields<SearchHistory>(this, fields);
  }

  toString(): string {
    return `SearchHistory(query: ${this.query}, timestamp: ${this.timestamp.toISOString()})`;
  }
}
