import { expect, it, onTestFinished, vi } from 'vitest';
import { openTestDatabase } from '../../../testing/test-database';
import { Collection } from '../database/collection';
import { playHistorySchema } from '../database/schemas/play-history-schema';
import { PlayHistory } from '../models/play-history';
import { Track } from '../models/track';
import { PlayHistoryRepository } from './play-history-repository';

const minuteMs = 60_000;

function play(sourceId: string, playedAt: Date, durationMs: number | null = null): PlayHistory {
  return new PlayHistory({ sourceId, sourceType: 'youtube', title: sourceId, playedAt, durationMs });
}

it('keeps what a play needs to be shown and played again', async () => {
  const { db, clock } = await openTestDatabase();
  const repository = new PlayHistoryRepository(db);
  const shown = { sourceId: 'BV1', sourceType: 'bilibili', cid: 7, title: 'Song', artist: 'Ann', durationMs: 5000 };
  const seen: string[] = [];
  repository.watchHistory().listen(() => seen.push('changed'));

  await repository.addHistory(new Track({ ...shown, id: 3, isVip: true }));

  const [stored] = await repository.loadHistorySnapshot();
  expect(stored).toMatchObject({ ...shown, playedAt: clock.now(), formattedDuration: '00:05' });
  expect(stored?.toTrack()).toMatchObject({ ...shown, id: new Track(shown).id, isVip: false });
  expect(seen).toEqual(['changed']);
});

it('sums up what was played ever, since Monday and today', async () => {
  // A Wednesday.
  const { db } = await openTestDatabase({ now: new Date(2026, 0, 7, 15) });
  await db
    .collection(playHistorySchema)
    .putMany([
      play('today', new Date(2026, 0, 7), 30 * minuteMs),
      play('yesterday', new Date(2026, 0, 6, 23, 59, 59, 999), 31 * minuteMs),
      play('Monday', new Date(2026, 0, 5)),
      play('Sunday', new Date(2026, 0, 4, 23, 59, 59, 999), minuteMs),
    ]);

  const stats = await new PlayHistoryRepository(db).getHistoryStats();

  expect(stats).toEqual({
    totalCount: 4,
    weekCount: 3,
    todayCount: 1,
    totalDurationMs: 62 * minuteMs,
    weekDurationMs: 61 * minuteMs,
    todayDurationMs: 30 * minuteMs,
  });
});

it('begins the week at midnight, also when the clocks have changed since', async () => {
  // There they go forward on a Friday.
  vi.stubEnv('TZ', 'Asia/Jerusalem');
  onTestFinished(() => void vi.unstubAllEnvs());
  const { db } = await openTestDatabase({ now: new Date(2026, 2, 28, 15) });
  await db
    .collection(playHistorySchema)
    .putMany([play('Monday', new Date(2026, 2, 23)), play('Sunday', new Date(2026, 2, 22, 23, 30))]);

  expect(await new PlayHistoryRepository(db).getHistoryStats()).toMatchObject({ weekCount: 1 });
});

it('has no plays and no time in an empty history', async () => {
  const { db } = await openTestDatabase();
  expect(await new PlayHistoryRepository(db).getHistoryStats()).toMatchObject({ totalCount: 0, totalDurationMs: 0 });
});

it('finds the tracks played last behind many plays of one', async () => {
  const { db, clock } = await openTestDatabase();
  const plays = Array.from({ length: 12 }, (_, index) => play(`${index}`, clock.now()));
  const repeated = Array.from({ length: 60 }, () => play('again', clock.now()));
  // The last one is older than the others, as after the import of a backup.
  await db.collection(playHistorySchema).putMany([...plays, ...repeated, play('again', new Date(0))]);

  const query = vi.spyOn(Collection.prototype, 'query');
  const recent = await new PlayHistoryRepository(db).getRecentHistoryDistinct();

  // The home page waits for it, so it must not read its way through a long history.
  expect(query).toHaveBeenCalledOnce();
  expect(recent.map(({ title }) => title)).toEqual(['again', '11', '10', '9', '8', '7', '6', '5', '4', '3']);
  expect(recent[0]?.id).toBe(72);
});

it('deletes plays one by one, together, or all of a track', async () => {
  const { db, clock } = await openTestDatabase();
  const repository = new PlayHistoryRepository(db);
  const names = ['a', 'b', 'c', 'a', 'd', 'a'];
  await db.collection(playHistorySchema).putMany(names.map((name) => play(name, clock.now())));

  await repository.deleteHistory(2);
  expect(await repository.deleteHistories([3, 99])).toBe(1);
  expect(await repository.deleteAllForTrack('youtube:a')).toBe(3);
  expect(await repository.deleteAllForTrack('youtube:a')).toBe(0);
  expect((await repository.loadHistorySnapshot()).map(({ title }) => title)).toEqual(['d']);

  await repository.clearAllHistory();
  expect(await repository.loadHistorySnapshot()).toEqual([]);
});
