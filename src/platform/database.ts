import type { Subscription } from './subscription';

/** Numbers beyond the safe integers keep the precision that a JavaScript number has. */
export type SqlValue = string | number | null;
export type SqlRow = Record<string, SqlValue>;

export interface SqlChange {
  readonly changes: number;
  readonly lastInsertRowId: number;
}

/**
 * Statements with `?` parameters. Texts from outside travel only as parameters. Beside SQLite's own functions
 * there is `contains_ignoring_case(text, part)`.
 */
export interface SqlRunner {
  all(sql: string, parameters?: readonly SqlValue[]): Promise<SqlRow[]>;
  run(sql: string, parameters?: readonly SqlValue[]): Promise<SqlChange>;
  /** The same statement for every row of parameters, in one call; all take effect or none. */
  runMany(sql: string, rows: readonly (readonly SqlValue[])[]): Promise<SqlChange[]>;
}

/**
 * Everything between `begin` and `commit` happens whole or not at all. Disposing it rolls back what was
 * not committed. Nested steps that may fail alone use `savepoint`, `release` and `rollbackTo`.
 */
export interface SqlTransaction extends SqlRunner, Subscription {
  savepoint(): Promise<void>;
  release(): Promise<void>;
  rollbackTo(): Promise<void>;
  commit(): Promise<void>;
  rollback(): Promise<void>;
}

/** Reads outside a transaction see committed data only. */
export interface SqlDatabase extends SqlRunner, Subscription {
  /** Waits for the transactions before it. One that idles while others wait is ended with an error. */
  begin(): Promise<SqlTransaction>;
  sizeBytes(): Promise<number>;
  close(): Promise<void>;
}

export interface OpenDatabaseOptions {
  readonly folder: string;
  /** The file is named after it. */
  readonly name: string;
  readonly maximumBytes?: number;
  /** Compacts at opening a file of at least `minimumBytes` that would shrink at least by `ratio`. */
  readonly compact?: { readonly minimumBytes: number; readonly ratio: number };
  /** Statements that create what is missing; all take effect or none. */
  readonly setup?: readonly string[];
}

/** Follows the database's name in the name of its file. */
export const databaseExtension = '.sqlite';

export interface Databases {
  /** Fails with a `DatabaseFailure`, or with the system's own error. The file is left as it was. */
  open(options: OpenDatabaseOptions): Promise<SqlDatabase>;
}

export interface DatabaseFailure extends Error {
  readonly failure: 'database';
  /**
   * "locked" (another process has it), "damaged", "full", "read-only", "blocked" or "blocked-by-windows" (SQLite may
   * not be loaded), or a fault in the use of the database.
   */
  readonly code: string;
  /** The file that can't be used; null when the fault is not the file's. */
  readonly path: string | null;
}

export function isDatabaseFailure(error: unknown): error is DatabaseFailure {
  return error instanceof Error && 'failure' in error && error.failure === 'database';
}
