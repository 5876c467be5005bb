import type { Page } from 'playwright-core';
import { Qor } from '../../e2e/tools/qor';
import type { OpenDatabase } from '../../src/data/database/database';
import { runDatabaseMigration } from '../../src/data/database/migration';
import { openQorDatabase } from '../../src/data/database/open-database';
import { trackSchema } from '../../src/data/database/schemas/track-schema';
import { Track } from '../../src/data/models/track';
import { QueueRepository } from '../../src/data/repositories/queue-repository';
import type { Platform } from '../../src/platform/platform';
import { songs } from '../../stand-in/music/songs';
import { openTestPlatform } from '../../testing/test-platform';

/** The services refuse some of the others. */
export const playableSongs = songs
  .filter(({ youtube, netease }) => youtube.access === 'open' && netease.access === 'open')
  .slice(0, 7);

export interface Library {
  readonly database: OpenDatabase;
  readonly platform: Platform;
  /** Where QOR may read files. */
  readonly folder: string;
}

export type FillLibrary = (library: Library) => Promise<void>;

/** Makes the library that QOR will find in a data folder. */
export async function prepareLibrary(folder: string, fill: FillLibrary): Promise<void> {
  const { platform, close } = await openTestPlatform({ folder });
  const database = await openQorDatabase(platform);
  await runDatabaseMigration(database);
  await fill({ database, platform, folder });
  await close();
}

/** Opens QOR on such a library in a real browser, with the stand-in for the internet, until `measure` is done. */
export async function measureInQor(fill: FillLibrary, measure: (page: Page, qor: Qor) => Promise<void>): Promise<void> {
  const qor = await Qor.prepare();
  try {
    await prepareLibrary(qor.folder, fill);
    await measure(await qor.open(), qor);
  } finally {
    await qor.dispose();
  }
}

/** A queue of the songs of all services, over and over. Their name is one that nobody searches for. */
export async function queueSongs({ database }: Library): Promise<void> {
  const title = 'Queued';
  const tracks = playableSongs.flatMap(({ bilibili, youtube, netease }) => [
    new Track({ sourceType: 'bilibili', sourceId: bilibili.bvid, title }),
    new Track({ sourceType: 'youtube', sourceId: youtube.id, title }),
    new Track({ sourceType: 'netease', sourceId: `${netease.id}`, title }),
  ]);
  const queues = new QueueRepository(database);
  const queue = await queues.getOrCreate();
  queue.trackIds = await database.collection(trackSchema).putMany(tracks);
  queue.loopMode = 'all';
  await queues.save(queue);
}
