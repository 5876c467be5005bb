import { expect, it } from 'vitest';
import { ManualClock } from '../../../../testing/manual-clock';
import { PlaylistDownloadInfo } from '../../../data/models/playlist-download-info';
import { Track } from '../../../data/models/track';
import { initialPlayerState, type PlayerState } from '../player-state';
import { SoundShortage } from './sound-shortage';

const STEP_MS = 1000;
const SONG_MS = 240_000;

interface Supply {
  /** Seconds of sound that arrive in a second when the player has the line to itself. */
  readonly alone: number;
  /** And beside downloads. */
  readonly shared: number;
  /** The most that the player has in hand. */
  readonly keepsMs?: number;
}

const playing: PlayerState = {
  ...initialPlayerState,
  isPlaying: true,
  playingTrack: new Track({ sourceType: 'netease', sourceId: '1', title: 'Song' }),
  durationMs: SONG_MS,
  currentStreamType: 'audioOnly',
};

const downloaded = new Track({
  sourceType: 'netease',
  sourceId: '2',
  title: 'Song on the disk',
  playlistInfo: [new PlaylistDownloadInfo({ playlistId: 1, downloadPath: '/music/audio.mp3' })],
});

function openShortage() {
  const clock = new ManualClock();
  const told: boolean[] = [];
  const shortage = new SoundShortage(clock, (isShort) => told.push(isShort));
  return { clock, told, shortage };
}

/** Plays the song's first three minutes. */
async function play({ alone, shared, keepsMs = Number.POSITIVE_INFINITY }: Supply) {
  const { clock, told, shortage } = openShortage();
  let player = playing;
  let [restedMs, silentMs] = [0, 0];
  for (let elapsedMs = 0; elapsedMs < 180_000; elapsedMs += STEP_MS) {
    const isLeft = told.at(-1) === true;
    const arrivedMs = player.bufferedPositionMs + STEP_MS * (isLeft ? alone : shared);
    const bufferedPositionMs = Math.min(arrivedMs, player.positionMs + keepsMs, SONG_MS);
    // A player that fell silent goes on with a second in hand.
    const isBuffering = bufferedPositionMs - player.positionMs < (player.isBuffering ? 1000 : STEP_MS);
    if (isBuffering) silentMs += STEP_MS;
    if (isLeft) restedMs += STEP_MS;
    const positionMs = player.positionMs + (isBuffering ? 0 : STEP_MS);
    player = { ...player, bufferedPositionMs, isBuffering, positionMs };
    shortage.update(player);
    await clock.advance(STEP_MS);
  }
  return { restedS: restedMs / 1000, silentS: silentMs / 1000 };
}

it.each<[string, Supply, { restedS: number; silentS: number }]>([
  ['a fast line', { alone: 50, shared: 15 }, { restedS: 1, silentS: 1 }],
  ['a line that is too slow for both', { alone: 3, shared: 0.7 }, { restedS: 40, silentS: 2 }],
  ['a line that hardly does for the song', { alone: 1.2, shared: 0.3 }, { restedS: 180, silentS: 5 }],
  ['a server that sends no faster than is heard', { alone: 1, shared: 1 }, { restedS: 12, silentS: 2 }],
  ['a server that is a little slower', { alone: 0.95, shared: 0.95 }, { restedS: 12, silentS: 12 }],
  [
    'a player that never has half a minute in hand',
    { alone: 50, shared: 15, keepsMs: 12_000 },
    { restedS: 12, silentS: 1 },
  ],
])('lets downloads rest no longer than the music gains by it, with %s', async (_, supply, most) => {
  const { restedS, silentS } = await play(supply);
  expect(restedS).toBeLessThanOrEqual(most.restedS);
  expect(silentS).toBeLessThanOrEqual(most.silentS);
});

it.each<[string, Partial<PlayerState>, boolean]>([
  ['plays', {}, true],
  ['is paused', { isPlaying: false }, false],
  ['plays a file', { currentStreamType: null }, false],
  ['has the rest of the song', { positionMs: SONG_MS - 5000, bufferedPositionMs: SONG_MS - 800 }, false],
  ['loads what was pressed', { isPlaying: false, isLoading: true }, true],
  ['loads a file', { isPlaying: false, isLoading: true, playingTrack: downloaded }, false],
  ['makes the last song ready', { isPlaying: false, isLoading: true, loadsToPlay: false }, false],
])('knows whether a player waits that %s', (_, state, waits) => {
  const { told, shortage } = openShortage();
  shortage.update({ ...playing, ...state });
  expect(told).toEqual(waits ? [true] : []);
});
