import type { Database } from '../database/database';
import { qorDatabaseSchemas } from '../database/schemas';

export class DataIntegrityRepository {
  readonly #db: Database;

  constructor(db: Database) {
    this.#db = db;
  }

  /** Empties every collection. Run the migration afterwards to recreate the settings and the queue. */
  async clearEverything(): Promise<void> {
    await this.#db.writeTxn(async (tx) => {
      for (const schema of qorDatabaseSchemas) await tx.collection(schema).clear();
    });
  }
}
