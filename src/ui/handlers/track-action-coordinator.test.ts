import { expect, it } from 'vitest';
import { ToastService } from '../../core/toasts/toast-service';
import { Track } from '../../data/models/track';
import { t } from '../../i18n/texts';
import { partTexts, TrackActionCoordinator } from './track-action-coordinator';
import type { MultiTrackAction } from './track-actions';

const tracks = (names: string) =>
  [...names].map((title) => new Track({ sourceType: 'youtube', sourceId: title, title }));

/** A queue that refuses the tracks of `refused`. */
function openPage({ refused = '', isShown = true } = {}) {
  const calls: string[] = [];
  const messages: string[] = [];
  const call = (name: string) => async (track: Track) => {
    calls.push(`${name} ${track.title}`);
    return !refused.includes(track.title);
  };
  const toasts = new ToastService();
  toasts.messageStream.listen(({ message }) => messages.push(message));
  const player = {
    playTemporary: async (track: Track) => void (await call('play')(track)),
    addNext: call('next'),
    addToQueue: call('queue'),
  };
  const addToPlaylist = async (tracks: readonly Track[]) => calls.push(`playlist ${tracks.length}`);
  const actions = new TrackActionCoordinator({ player, toasts, addToPlaylist, isShown: () => isShown });
  return { calls, messages, actions };
}

it.each<[MultiTrackAction, tracks: string, refused: string, calls: string[], message: string[]]>([
  ['play_next', 'abc', '', ['next c', 'next b', 'next a'], ['Added 3 tracks to play next']],
  ['add_to_queue', 'abc', 'b', ['queue a', 'queue b', 'queue c'], ['Added 2 tracks to queue']],
  ['add_to_queue', 'ab', 'ab', ['queue a', 'queue b'], []],
  ['play_next', 'a', '', ['next a'], ['Added to play next']],
  ['play_next', 'a', 'a', ['next a'], []],
  ['add_to_playlist', 'ab', '', ['playlist 2'], []],
])('%s with "%s", of which "%s" is refused', async (action, names, refused, calls, messages) => {
  const page = openPage({ refused });
  await page.actions.handleMulti(action, tracks(names));
  expect(page.calls).toEqual(calls);
  expect(page.messages).toEqual(messages);
});

it('names parts of a video as such, and is silent once the page has gone', async () => {
  const page = openPage();
  await page.actions.handleMulti('add_to_queue', tracks('ab'), partTexts(t));
  expect(page.messages).toEqual(['Added 2 parts to queue']);

  const closed = openPage({ isShown: false });
  await closed.actions.handleSingle('add_to_queue', new Track({ sourceType: 'youtube', sourceId: 'a', title: 'a' }));
  expect([closed.calls, closed.messages]).toEqual([['queue a'], []]);
});
