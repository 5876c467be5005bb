import type { SqlRow, SqlValue } from '../../platform/database';
import type { FieldName } from '../models/initial-fields';
import type { StoredRecord } from '../models/stored-record';
import { type Json, type Properties, propertiesFromJson, propertiesToJson } from './property';

/**
 * What a value of the JSON is copied to a real column for: "plain" columns are read by scans, "indexed" ones
 * are searched or sorted by. A put fails when another row has its "unique" value, and deletes that row when
 * the column is "replacing".
 */
type ColumnKind = 'plain' | 'indexed' | 'unique' | 'replacing';

/** How records of one kind lie in the database: a table of id, JSON, and the columns that queries need. */
export interface CollectionSchema<T extends StoredRecord> {
  readonly name: string;
  readonly columns: Readonly<Record<string, ColumnKind>>;
  /** Further statements that create what belongs to the table. */
  readonly companions: readonly string[];
  /** Kept in memory as well, for `Collection.allNow`. */
  readonly isResident: boolean;
  /** The JSON text, then the columns' values in their order. */
  encode(record: T, now: Date): SqlValue[];
  /** From the columns `id` and `data`. */
  decode(row: SqlRow): T;
}

interface Definition<T extends StoredRecord, Stored extends keyof T & string> {
  readonly name: string;
  readonly create: (fields: Pick<T, Stored> & StoredRecord) => T;
  readonly properties: Properties<T, Stored>;
  /** Written at each put, for queries and for people who look into the file; never read back. */
  readonly computed?: (record: T, now: Date) => Record<string, Json>;
  /** Names of properties or computed values. */
  readonly columns?: Readonly<Record<string, ColumnKind>>;
  readonly companions?: readonly string[];
  readonly isResident?: boolean;
}

/** Every field of the record is stored but those named in `Unstored`. */
export function collectionSchema<T extends StoredRecord, Unstored extends FieldName<T> = never>({
  name,
  create,
  properties,
  computed = () => ({}),
  columns = {},
  companions = [],
  isResident = false,
}: Definition<T, Exclude<FieldName<T>, Unstored | 'id'> & string>): CollectionSchema<T> {
  const columnNames = Object.keys(columns);
  return {
    name,
    columns,
    companions,
    isResident,
    encode(record, now) {
      // Spreading an object of so many keys would take longer than all the rest.
      const json = Object.assign(propertiesToJson(properties, record), computed(record, now));
      return [JSON.stringify(json), ...columnNames.map((column) => columnValue(json[column]))];
    },
    decode(row) {
      const fields = propertiesFromJson<T, Exclude<FieldName<T>, Unstored | 'id'> & string>(
        properties,
        JSON.parse(String(row.data)),
      );
      return create(Object.assign(fields, { id: Number(row.id) }));
    },
  };
}

function columnValue(json: Json | undefined): SqlValue {
  if (typeof json === 'boolean') return json ? 1 : 0;
  return typeof json === 'string' || typeof json === 'number' ? json : null;
}

/** Creates the collection's table, unless it is there: a column that comes later must be added to older libraries. */
export function tableStatements({ name, columns, companions }: CollectionSchema<StoredRecord>): string[] {
  const entries = Object.entries(columns);
  const definitions = [
    'id INTEGER PRIMARY KEY AUTOINCREMENT',
    ...entries.map(([column]) => column),
    'data TEXT NOT NULL',
  ];
  return [
    `CREATE TABLE IF NOT EXISTS ${name} (${definitions.join(', ')})`,
    ...entries.flatMap(([column, kind]) => columnStatements(name, column, kind)),
    ...companions,
  ];
}

function columnStatements(table: string, column: string, kind: ColumnKind): string[] {
  if (kind === 'plain') return [];
  const unique = kind === 'indexed' ? '' : 'UNIQUE ';
  const index = `CREATE ${unique}INDEX IF NOT EXISTS ${table}_${column} ON ${table} (${column})`;
  if (kind !== 'replacing') return [index];
  return [
    index,
    `CREATE TRIGGER IF NOT EXISTS ${table}_replace_${column} BEFORE INSERT ON ${table} BEGIN
      DELETE FROM ${table} WHERE ${column} = new.${column} AND id <> new.id;
    END`,
  ];
}
