import { expect, it } from 'vitest';
import { openTestDatabase } from '../../../testing/test-database';
import { lyricsMatchSchema } from '../database/schemas/lyrics-match-schema';
import { trackSchema } from '../database/schemas/track-schema';
import { LyricsMatch } from '../models/lyrics-match';
import { PlaylistDownloadInfo } from '../models/playlist-download-info';
import { Track } from '../models/track';
import { TrackKey } from '../models/track-key';
import { TrackRepository } from './track-repository';

function newTrack(fields: Partial<Track> = {}): Track {
  return new Track({ sourceId: 'BV1', sourceType: 'bilibili', title: 'Title', ...fields });
}

async function openRepository() {
  const { db, clock } = await openTestDatabase();
  return { db, clock, repository: new TrackRepository(db) };
}

it('finds tracks by id, service and part', async () => {
  const { repository } = await openRepository();
  const whole = newTrack();
  const part = newTrack({ cid: 5 });
  const other = newTrack({ sourceType: 'youtube' });
  await repository.saveAll([whole, part, other]);
  const ids = (tracks: readonly (Track | null)[]) => tracks.map((track) => track?.id ?? null);

  expect(ids(await repository.getByIds([3, 99, 1, 3]))).toEqual([3, 1, 3]);
  expect(ids(await repository.getBySourceIds(['BV1', 'BV2']))).toEqual([1, 2, 3]);
  expect(
    ids([
      await repository.getBySourceId('BV1', 'youtube'),
      await repository.getBySourceIdAndCid('BV1', 'bilibili', 5),
      await repository.getBySourceIdAndCid('BV1', 'bilibili', 0),
      await repository.getBySourceIdAndCid('BV1', 'bilibili', null),
    ]),
  ).toEqual([3, 2, null, 1]);
  const found = await repository.getBySourceIdentities([part, { sourceType: 'netease', sourceId: '1', cid: null }]);
  expect([...found.keys()]).toEqual([TrackKey.of(part)]);
});

it('searches titles and artists in whatever letter case', async () => {
  const { repository } = await openRepository();
  await repository.saveAll([
    newTrack({ title: 'ÉTÉ 100%' }),
    newTrack({ title: 'b', artist: 'Les étés' }),
    newTrack({ title: 'c' }),
  ]);
  const search = async (text: string) => (await repository.search(text)).map((track) => track.id);

  expect(await search('été')).toEqual([1, 2]);
  expect(await search('%')).toEqual([1]);
  expect(await search('')).toEqual([]);
});

it('completes the stored track instead of storing it again', async () => {
  const { repository, clock } = await openRepository();
  const expiry = (minutes: number) => new Date(clock.now().getTime() + minutes * 60_000);
  const stored = await repository.getOrCreate(
    newTrack({ cid: 7, artist: 'First', audioUrl: 'old', audioUrlExpiry: expiry(10) }),
  );
  await clock.advance(1000);

  const same = await repository.getOrCreate(newTrack({ title: 'Other', artist: 'Second', audioUrl: 'new' }));
  expect(same).toMatchObject({ id: stored.id, title: 'Title', artist: 'First', audioUrl: 'old' });
  expect(same.updatedAt).toEqual(stored.updatedAt);

  await clock.advance(5 * 60_000);
  const found = newTrack({ cid: 7, thumbnailUrl: 'cover', audioUrl: 'new', audioUrlExpiry: expiry(60) });
  await repository.getOrCreate(found);
  expect(await repository.getById(stored.id)).toMatchObject({
    thumbnailUrl: 'cover',
    audioUrl: 'new',
    audioUrlExpiry: found.audioUrlExpiry,
    updatedAt: clock.now(),
  });
  expect(await repository.count()).toBe(1);
});

it('stores a deleted track anew without the playlists that it was in', async () => {
  const { db, repository } = await openRepository();
  const playlistInfo = [new PlaylistDownloadInfo({ playlistId: 1 })];
  const [first, second] = [newTrack({ playlistInfo }), newTrack({ cid: 7, playlistInfo })];
  await repository.saveAll([first, second]);
  await db.collection(trackSchema).deleteMany([first.id, second.id]);

  await repository.getOrCreate(first);
  await repository.getOrCreateAll([second]);
  const stored = await repository.getByIds([first.id, second.id]);
  expect(stored.map((track) => track.playlistInfo)).toEqual([[], []]);
});

it('creates a track once, however many ask for it at the same time', async () => {
  const { repository } = await openRepository();
  const results = await Promise.all([1, 2, 3].map(() => repository.getOrCreate(newTrack())));
  expect(results.map((track) => track.id)).toEqual([1, 1, 1]);
});

it('takes the copy that knows most when a list repeats a track', async () => {
  const { repository } = await openRepository();
  await repository.save(newTrack({ sourceId: 'stored' }));
  const playable = newTrack({ audioUrl: 'address' });
  const described = newTrack({ thumbnailUrl: 'cover', durationMs: 1, artist: 'Artist' });
  const bare = newTrack();
  const results = await repository.getOrCreateAll([
    bare,
    playable,
    described,
    newTrack({ sourceId: 'stored', artist: 'A' }),
  ]);

  expect(results.map((track) => track.id)).toEqual([2, 2, 2, 1]);
  expect(results[0]).toBe(playable);
  expect(results[3]).toMatchObject({ artist: 'A' });
  expect(await repository.getOrCreateAll([newTrack({ cid: 1 })])).toMatchObject([{ id: 3 }]);
});

it('forgets a file without taking the track out of the playlist', async () => {
  const { repository, clock } = await openRepository();
  const entry = (playlistId: number, downloadPath: string) => new PlaylistDownloadInfo({ playlistId, downloadPath });
  const track = await repository.save(newTrack({ playlistInfo: [entry(1, '/a'), entry(2, '/b')] }));
  await repository.save(newTrack({ sourceId: 'other', playlistInfo: [entry(1, '')] }));
  expect((await repository.getAllTracksWithDownloads()).map(({ id }) => id)).toEqual([track.id]);

  await clock.advance(1000);
  await repository.clearDownloadPathForPlaylist(track.id, 1);
  await repository.updateBilibiliAid(track.id, 170001);
  const savedAt = clock.now();
  await clock.advance(1000);
  await repository.clearDownloadPathForPlaylist(track.id, 1);
  await repository.clearDownloadPathForPlaylist(99, 1);

  expect(await repository.getById(track.id)).toMatchObject({
    playlistInfo: [entry(1, ''), entry(2, '/b')],
    bilibiliAid: 170001,
    updatedAt: savedAt,
  });
});

it('deletes tracks that neither a playlist nor the queue holds, with their lyrics', async () => {
  const { db, repository } = await openRepository();
  const entry = (playlistId: number) => [new PlaylistDownloadInfo({ playlistId })];
  const tracks = [
    newTrack({ sourceId: 'queued' }),
    newTrack({ sourceId: 'orphan', cid: 3 }),
    newTrack({ sourceId: 'in no playlist', playlistInfo: entry(0) }),
    newTrack({ sourceId: 'member', playlistInfo: entry(4) }),
  ];
  await repository.saveAll(tracks);
  const match = (track: Track) =>
    new LyricsMatch({ trackUniqueKey: track.uniqueKey, lyricsSource: 'lrclib', externalId: track.sourceId });
  await db.collection(lyricsMatchSchema).putMany(tracks.map(match));

  expect(await repository.deleteOrphanTracks(() => [1])).toBe(2);
  expect(await repository.deleteOrphanTracks(() => [1])).toBe(0);

  expect((await repository.getByIds([1, 2, 3, 4])).map((track) => track.sourceId)).toEqual(['queued', 'member']);
  expect((await db.collection(lyricsMatchSchema).all()).map((kept) => kept.externalId)).toEqual(['queued', 'member']);
});

it('spares a track that joins the queue while orphans are looked for', async () => {
  const { repository } = await openRepository();
  const orphan = await repository.save(newTrack());
  const queued: number[] = [];
  const deletion = repository.deleteOrphanTracks(() => queued);
  queued.push((await repository.getOrCreate(newTrack())).id);

  expect(await deletion).toBe(0);
  expect(await repository.getById(orphan.id)).not.toBeNull();
});
