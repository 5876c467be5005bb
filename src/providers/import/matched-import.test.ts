import { expect, it, vi } from 'vitest';
import { openTestContainer } from '../../../testing/test-container';
import { Track } from '../../data/models/track';
import { PlaylistMutationRepository } from '../../data/repositories/playlist-mutation-repository';
import { PlaylistRepository } from '../../data/repositories/playlist-repository';
import { TrackRepository } from '../../data/repositories/track-repository';
import type { PlaylistImportSource } from '../../data/sources/playlist_import/playlist-import-source';
import { SourceManager } from '../../data/sources/source-manager';
import { platformProvider } from '../../platform-provider';
import {
  PlaylistImportService,
  playlistImportServiceProvider,
} from '../../services/import/matching/playlist-import-service';
import { override } from '../../state/container';
import { provider } from '../../state/provider';
import { playlistImportProvider } from './matched-import';

/** The link "qq:a b" leads to the songs "a" and "b". */
const reader: PlaylistImportSource = {
  source: 'qqMusic',
  canHandle: (url) => url.startsWith('qq:'),
  fetchPlaylist: async (url) => ({
    name: url,
    source: 'qqMusic',
    tracks: url
      .slice(3)
      .split(' ')
      .map((title) => ({ title, artists: ['Singer'], durationMs: null, sourceId: `id-${title}`, source: 'qqMusic' })),
  }),
};

/** YouTube finds every song but "rare", and Bilibili fails. */
async function openImport() {
  const searched: string[] = [];
  const youtube = {
    sourceId: 'youtube',
    async search(query: string) {
      const [title = ''] = query.split(' ');
      searched.push(title);
      return { tracks: title === 'rare' ? [] : [new Track({ sourceType: 'youtube', sourceId: title, title })] };
    },
  };
  const bilibili = { sourceId: 'bilibili', search: () => Promise.reject(new Error('refused')) };
  const sources = new SourceManager([youtube, bilibili]);
  const service = provider(
    'service',
    (ref) => new PlaylistImportService(sources, [reader], ref.watch(platformProvider).clock),
  );
  const { container, clock, db } = await openTestContainer(override(playlistImportServiceProvider, service));
  const notifier = container.read(playlistImportProvider.notifier);
  return { clock, db, searched, notifier, statuses: () => notifier.state.matchedTracks.map(({ status }) => status) };
}

it.each([
  ['all', 1000, ['matched', 'noResult']],
  ['youtubeOnly', 800, ['matched', 'noResult']],
  ['bilibiliOnly', 800, ['noResult', 'noResult']],
] as const)('with "%s" matches a song every %i ms, whatever a service refuses', async (source, pauseMs, expected) => {
  const { clock, notifier, statuses } = await openImport();
  const outcome = notifier.importAndMatch('qq:a rare', source);
  await clock.advance(pauseMs - 1);
  expect(notifier.state).toMatchObject({ phase: 'matching', progress: { current: 1, currentItem: 'a - Singer' } });
  await clock.advance(1);
  expect([await outcome, statuses()]).toEqual(['completed', expected]);
});

it('does not revive a cancelled import when the next one begins', async () => {
  const { clock, searched, notifier } = await openImport();
  const cancelled = notifier.importAndMatch('qq:a b c', 'all');
  await clock.advance(500);
  notifier.cancelImport();
  const next = notifier.importAndMatch('qq:x y', 'all');
  await clock.advance(700);
  expect(notifier.state.progress).toMatchObject({ current: 1, total: 2 });
  await clock.advance(5000);
  expect([await cancelled, await next, searched]).toEqual(['idle', 'completed', ['a', 'x', 'y']]);
});

it('tells why a link is of no use', async () => {
  const { notifier } = await openImport();
  expect(await notifier.importAndMatch('nonsense', 'all')).toBe('error');
  expect(notifier.state.errorMessage).toBe('Unsupported link format');
});

it('saves what was chosen, also for a song that is listed twice, and can try again after a failure', async () => {
  const { clock, db, notifier, statuses } = await openImport();
  void notifier.importAndMatch('qq:a rare b rare', 'all');
  await clock.advance(3000);
  const picked = new Track({ sourceType: 'netease', sourceId: '1', title: 'picked' });
  notifier.updateWithManualMatch(3, picked, [picked]);
  notifier.toggleInclude(0, false);
  expect(statuses()).toEqual(['matched', 'noResult', 'matched', 'userSelected']);

  vi.spyOn(PlaylistMutationRepository.prototype, 'addTracks').mockRejectedValueOnce(new Error('disk full'));
  await expect(notifier.createPlaylist('Mine')).rejects.toThrow('disk full');
  expect(await notifier.createPlaylist('Mine')).toBe(2);
  const playlist = await new PlaylistRepository(db).getByName('Mine');
  expect(await new TrackRepository(db).getByIds(playlist?.trackIds ?? [])).toMatchObject([
    { title: 'b', originalSongId: 'id-b', originalSource: 'qqmusic' },
    { title: 'picked', originalSongId: 'id-rare' },
  ]);
});
