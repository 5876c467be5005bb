import { platformProvider } from '../../platform-provider';
import { dataOf } from '../../state/async-value';
import type { Ref } from '../../state/container';
import { futureProvider } from '../../state/provider';
import { runDatabaseMigration } from './migration';
import { openQorDatabase } from './open-database';

/** The library's database, once its migration is done. */
export const databaseProvider = futureProvider('database', async (ref) => {
  const database = await openQorDatabase(ref.watch(platformProvider));
  await runDatabaseMigration(database);
  return database;
});

/** For providers that are read only after start-up has waited for the database. */
export function watchDatabase(ref: Ref) {
  const database = dataOf(ref.watch(databaseProvider));
  if (!database) throw new Error('Database not initialized');
  return database;
}
