import type { Clock } from '../../platform/clock';
import type { SqlDatabase, SqlRow, SqlRunner, SqlTransaction } from '../../platform/database';
import { EventStream, type Stream } from '../../state/stream';
import { type StoredRecord, unsavedId } from '../models/stored-record';
import { Collection, type CollectionContext } from './collection';
import type { CollectionSchema } from './collection-schema';
import { transactionScope } from './transaction-scope';
import { WatchedRows } from './watched-rows';

/** What repositories are built over: the database itself, or a transaction that is running. */
export interface Database {
  collection<T extends StoredRecord>(schema: CollectionSchema<T>): Collection<T>;
  /**
   * Runs alone among writers; everything written through `tx` is stored whole when `action` is done, or not
   * at all when it fails. Inside, only `tx` may be used. On a `tx` it is a part that may fail alone.
   */
  writeTxn<R>(action: (tx: Database) => Promise<R>): Promise<R>;
  now(): Date;
}

export class OpenDatabase implements Database {
  readonly #sql: SqlDatabase;
  readonly #clock: Clock;
  readonly #commits = new EventStream<ReadonlySet<string>>();
  readonly #resident = new Map<string, readonly SqlRow[]>();

  private constructor(sql: SqlDatabase, clock: Clock) {
    this.#sql = sql;
    this.#clock = clock;
  }

  /** Over tables that exist. */
  static async over(
    sql: SqlDatabase,
    clock: Clock,
    schemas: readonly CollectionSchema<StoredRecord>[],
  ): Promise<OpenDatabase> {
    const database = new OpenDatabase(sql, clock);
    for (const { name, isResident } of schemas) {
      if (isResident) await database.#loadResident(name);
    }
    return database;
  }

  collection<T extends StoredRecord>(schema: CollectionSchema<T>): Collection<T> {
    return new Collection(schema, {
      ...this.committed(schema.name),
      runner: new OutsideTransaction(this.#sql),
      now: () => this.now(),
      changed: () => this.#publish(new Set([schema.name])),
      created: () => {},
    });
  }

  async writeTxn<R>(action: (tx: Database) => Promise<R>): Promise<R> {
    refuseInsideTransaction();
    using transaction = await this.#sql.begin();
    const tx = new RunningTransaction(this, transaction);
    let result: R;
    try {
      result = await transactionScope().run(() => action(tx));
      await transaction.commit();
    } catch (error) {
      tx.forgetCreated();
      throw error;
    }
    await this.#publish(tx.changed);
    return result;
  }

  now(): Date {
    return this.#clock.now();
  }

  sizeBytes(): Promise<number> {
    return this.#sql.sizeBytes();
  }

  /** What a collection knows of others' commits, also while it works in a transaction. */
  committed(name: string): Pick<CollectionContext, 'commits' | 'watch' | 'residentRows'> {
    const commits: Stream<void> = {
      listen: (onValue) => this.#commits.listen((changed) => changed.has(name) && onValue()),
    };
    return {
      commits,
      watch: (read) => new WatchedRows(commits, () => read(this.#sql)),
      residentRows: () => {
        const rows = this.#resident.get(name);
        if (!rows) throw new Error(`${name} is not kept in memory`);
        return rows;
      },
    };
  }

  async #publish(changed: ReadonlySet<string>): Promise<void> {
    for (const name of changed) {
      if (this.#resident.has(name)) await this.#loadResident(name);
    }
    // What is stored is stored: a watcher that fails must not make the write look failed.
    queueMicrotask(() => this.#commits.emit(changed));
  }

  async #loadResident(name: string): Promise<void> {
    this.#resident.set(name, await this.#sql.all(`SELECT id, data FROM ${name} WHERE json_valid(data) ORDER BY id`));
  }
}

class RunningTransaction implements Database {
  readonly changed = new Set<string>();
  readonly #created: StoredRecord[] = [];
  readonly #database: OpenDatabase;
  readonly #transaction: SqlTransaction;

  constructor(database: OpenDatabase, transaction: SqlTransaction) {
    this.#database = database;
    this.#transaction = transaction;
  }

  collection<T extends StoredRecord>(schema: CollectionSchema<T>): Collection<T> {
    return new Collection(schema, {
      ...this.#database.committed(schema.name),
      runner: this.#transaction,
      now: () => this.now(),
      changed: async () => {
        this.changed.add(schema.name);
      },
      created: (record) => this.#created.push(record),
    });
  }

  async writeTxn<R>(action: (tx: Database) => Promise<R>): Promise<R> {
    const before = this.#created.length;
    await this.#transaction.savepoint();
    try {
      const result = await action(this);
      await this.#transaction.release();
      return result;
    } catch (error) {
      await this.#transaction.rollbackTo();
      this.forgetCreated(before);
      throw error;
    }
  }

  now(): Date {
    return this.#database.now();
  }

  /** Rolled back, their ids go to other records. */
  forgetCreated(from = 0): void {
    for (const record of this.#created.splice(from)) record.id = unsavedId;
  }
}

/** Each write is a transaction of its own. */
class OutsideTransaction implements SqlRunner {
  readonly #sql: SqlDatabase;

  constructor(sql: SqlDatabase) {
    this.#sql = sql;
  }

  all: SqlRunner['all'] = (sql, parameters) => this.#sql.all(sql, parameters);

  run: SqlRunner['run'] = async (sql, parameters) => {
    refuseInsideTransaction();
    return this.#sql.run(sql, parameters);
  };

  runMany: SqlRunner['runMany'] = async (sql, rows) => {
    refuseInsideTransaction();
    return this.#sql.runMany(sql, rows);
  };
}

function refuseInsideTransaction(): void {
  if (transactionScope().isInside()) throw new Error('Inside writeTxn, only its tx may write');
}
