import type { SqlRow, SqlRunner, SqlValue } from '../../platform/database';
import type { Stream } from '../../state/stream';
import { type StoredRecord, unsavedId } from '../models/stored-record';
import type { CollectionSchema } from './collection-schema';
import type { Json } from './property';

/** Conditions over `id` and the schema's columns, in SQL; what comes from outside goes into `parameters`. */
export interface Query {
  readonly where?: string;
  readonly parameters?: readonly SqlValue[];
  /** By id when absent. */
  readonly orderBy?: string;
  readonly limit?: number;
  readonly offset?: number;
}

/** What a collection works on: the database or a running transaction. */
export interface CollectionContext {
  readonly runner: SqlRunner;
  now(): Date;
  /** Told of each write; watchers hear of it after the commit. */
  changed(): Promise<void>;
  /** Told of each record that got its id, which it loses when the transaction fails. */
  created(record: StoredRecord): void;
  /** Every commit that touched the collection. */
  readonly commits: Stream<void>;
  /** The answer to `read` at once, and again after every commit that changed it. */
  watch(read: (committed: SqlRunner) => Promise<SqlRow[]>): Stream<SqlRow[]>;
  /** All rows as last committed, of a collection that is kept in memory. */
  residentRows(): readonly SqlRow[];
}

/** The records of one kind. Every read makes new objects. */
export class Collection<T extends StoredRecord> {
  readonly #schema: CollectionSchema<T>;
  readonly #context: CollectionContext;
  readonly #name: string;

  constructor(schema: CollectionSchema<T>, context: CollectionContext) {
    this.#schema = schema;
    this.#context = context;
    this.#name = schema.name;
  }

  async get(id: number): Promise<T | null> {
    return this.first({ where: 'id = ?', parameters: [id] });
  }

  /** In the order of the ids; an id that repeats is read twice, one without a record is skipped. */
  async getMany(ids: readonly number[]): Promise<T[]> {
    if (ids.length === 0) return [];
    const rows = await this.#context.runner.all(
      `SELECT record.id, data FROM json_each(?) AS wanted JOIN ${this.#name} AS record ON record.id = wanted.value
       WHERE json_valid(data) ORDER BY wanted.key`,
      [JSON.stringify(ids)],
    );
    return rows.map(this.#schema.decode);
  }

  async all(): Promise<T[]> {
    return this.query({});
  }

  async query(query: Query): Promise<T[]> {
    const rows = await this.#context.runner.all(...this.#selectRecords(query));
    return rows.map(this.#schema.decode);
  }

  async first(query: Query): Promise<T | null> {
    const [record] = await this.query({ ...query, limit: 1 });
    return record ?? null;
  }

  /** Columns or sums of them, where whole records would be a waste. */
  async select(expressions: string, query: Query = {}): Promise<SqlRow[]> {
    return this.#context.runner.all(...this.#select(expressions, query));
  }

  /** As `select`, for many rows: one text crosses the bridge in a fraction of the time that the rows would take. */
  async selectTuples<Row extends readonly SqlValue[]>(columns: string, query: Query): Promise<Row[]> {
    const [sql, parameters] = this.#select(columns, query);
    const whole = `SELECT json_group_array(json_array(${columns})) AS tuples FROM (${sql})`;
    const [row] = await this.#context.runner.all(whole, parameters);
    return JSON.parse(String(row?.tuples));
  }

  async count(query: Pick<Query, 'where' | 'parameters'> = {}): Promise<number> {
    const [row] = await this.select('COUNT(*) AS count', query);
    return Number(row?.count);
  }

  /** Stores the record under its id. A new one gets the next free id, set on the object too. */
  async put(record: T): Promise<number> {
    await this.putMany([record]);
    return record.id;
  }

  /** All or none; answers their ids in order. */
  async putMany(records: readonly T[]): Promise<number[]> {
    if (records.length === 0) return [];
    const now = this.#context.now();
    const rows = records.map((record) => [
      record.id === unsavedId ? null : record.id,
      ...this.#schema.encode(record, now),
    ]);
    const columns = ['data', ...Object.keys(this.#schema.columns)];
    const changes = await this.#context.runner.runMany(
      `INSERT INTO ${this.#name} (id, ${columns.join(', ')}) VALUES (?${', ?'.repeat(columns.length)})
       ON CONFLICT (id) DO UPDATE SET ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}`,
      rows,
    );
    records.forEach((record, index) => {
      if (record.id !== unsavedId) return;
      record.id = changes[index]?.lastInsertRowId ?? unsavedId;
      this.#context.created(record);
    });
    await this.#context.changed();
    return records.map((record) => record.id);
  }

  /**
   * As `putMany`, for new records only and at most some thousands, in a third of the time: for a table with triggers,
   * SQLite keeps a journal for each statement, and this is a single one.
   */
  async addMany(records: readonly T[]): Promise<void> {
    if (records.length === 0) return;
    const now = this.#context.now();
    const columns = ['data', ...Object.keys(this.#schema.columns)];
    const row = `(${columns.map(() => '?').join(', ')})`;
    const { lastInsertRowId } = await this.#context.runner.run(
      `INSERT INTO ${this.#name} (${columns.join(', ')}) VALUES ${records.map(() => row).join(', ')}`,
      records.flatMap((record) => this.#schema.encode(record, now)),
    );
    records.forEach((record, index) => {
      record.id = lastInsertRowId - records.length + 1 + index;
      this.#context.created(record);
    });
    await this.#context.changed();
  }

  /** Changes values of a stored record without sending the others. Not for those that have a column. */
  async patch(id: number, values: Readonly<Record<string, Json>>): Promise<void> {
    const statement = `UPDATE ${this.#name} SET data = json_patch(data, ?) WHERE id = ?`;
    await this.#context.runner.run(statement, [JSON.stringify(values), id]);
    await this.#context.changed();
  }

  /** Whether there was one. */
  async delete(id: number): Promise<boolean> {
    return (await this.deleteWhere('id = ?', [id])) > 0;
  }

  /** Answers how many there were. */
  async deleteMany(ids: readonly number[]): Promise<number> {
    if (ids.length === 0) return 0;
    return this.deleteWhere('id IN (SELECT value FROM json_each(?))', [JSON.stringify(ids)]);
  }

  /** Answers how many matched. */
  async deleteWhere(where: string, parameters: readonly SqlValue[] = []): Promise<number> {
    const { changes } = await this.#context.runner.run(`DELETE FROM ${this.#name} WHERE ${where}`, parameters);
    if (changes > 0) await this.#context.changed();
    return changes;
  }

  async clear(): Promise<number> {
    return this.deleteWhere('TRUE');
  }

  /** The query's records at once, and again after every commit that changed them. */
  watch(query: Query = {}): Stream<T[]> {
    const rows = this.#context.watch((committed) => committed.all(...this.#selectRecords(query)));
    return {
      listen: (onValue, onError) => rows.listen((found) => onValue(found.map(this.#schema.decode)), onError),
    };
  }

  /** As `watch`, for the first record alone. */
  watchFirst(query: Query = {}): Stream<T | null> {
    const records = this.watch({ ...query, limit: 1 });
    return { listen: (onValue, onError) => records.listen(([first]) => onValue(first ?? null), onError) };
  }

  /** Tells of every commit that touched the collection; silent at first. */
  get commits(): Stream<void> {
    return this.#context.commits;
  }

  /** All committed records by id, without waiting. Only for a schema with `isResident`. */
  allNow(): T[] {
    return this.#context.residentRows().map(this.#schema.decode);
  }

  /** One that is damaged counts as missing, so that the others can still be read. */
  #selectRecords({ where = 'TRUE', ...query }: Query): [string, SqlValue[]] {
    return this.#select('id, data', { ...query, where: `json_valid(data) AND (${where})` });
  }

  #select(expressions: string, query: Query): [string, SqlValue[]] {
    const { where, parameters = [], orderBy = 'id', limit, offset = 0 } = query;
    const condition = where === undefined ? '' : ` WHERE ${where}`;
    const sql = `SELECT ${expressions} FROM ${this.#name}${condition} ORDER BY ${orderBy}`;
    if (limit === undefined && offset === 0) return [sql, [...parameters]];
    return [`${sql} LIMIT ? OFFSET ?`, [...parameters, limit ?? -1, offset]];
  }
}
