import { expect, it } from 'vitest';
import { openQorDatabase } from '../src/data/database/open-database';
import { trackSchema } from '../src/data/database/schemas/track-schema';
import { Track } from '../src/data/models/track';
import { openTestPlatform } from './test-platform';

it('x', async () => {
  const test = await openTestPlatform();
  const db = await openQorDatabase(test.platform);
  const tracks = db.collection(trackSchema);
  const track = new Track({ sourceId: 'a', sourceType: 'youtube', title: 'T' });
  expect(await tracks.put(track)).toBe(1);
  expect(await tracks.get(1)).toEqual(track);
  await db.writeTxn(async (tx) => {
    await tx.collection(trackSchema).put(track);
  });
  await test.close();
});
