import { openTestPlatform } from '../host/test-platform';
import type { OpenDatabase } from '../src/data/database/database';
import { runDatabaseMigration } from '../src/data/database/migration';
import { openQorDatabase } from '../src/data/database/open-database';
import type { Platform } from '../src/platform/platform';

/** Makes the library that QOR will find in a data folder. */
export async function prepareLibrary(
  folder: string,
  fill: (database: OpenDatabase, platform: Platform) => Promise<void>,
): Promise<void> {
  const { platform, close } = await openTestPlatform({ folder });
  const database = await openQorDatabase(platform);
  await runDatabaseMigration(database);
  await fill(database, platform);
  await close();
}
