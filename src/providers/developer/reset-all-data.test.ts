import { expect, it, vi } from 'vitest';
import { SimulatedEngine } from '../../../testing/simulated-engine';
import { openTestAccounts } from '../../../testing/test-accounts';
import { databaseProvider } from '../../data/database/database-provider';
import { qorDatabaseSchemas } from '../../data/database/schemas';
import { QueueRepository } from '../../data/repositories/queue-repository';
import { sourceManagerProvider } from '../../data/sources/source-manager';
import { platformProvider } from '../../platform-provider';
import { audioServiceProvider } from '../../services/audio/back-ends/audio-service-provider';
import { SilentAudioSession } from '../../services/audio/back-ends/audio-session';
import { NativePlayerAudioService } from '../../services/audio/back-ends/page/native-player-audio-service';
import { streamResolutionServiceProvider } from '../../services/audio/streams/stream-resolution-service';
import { playlistServiceProvider } from '../../services/library/playlist-service';
import { override } from '../../state/container';
import { provider } from '../../state/provider';
import { audioControllerProvider } from '../audio/audio-controller';
import { layoutSettingsProvider } from '../settings/layout';
import { resetAllData } from './reset-all-data';

const simulatedSound = provider('simulatedSound', (ref) => {
  const { clock } = ref.read(platformProvider);
  const engine = new SimulatedEngine(clock, () => ({ durationMs: 200_000 }));
  return new NativePlayerAudioService(engine, new SilentAudioSession(), clock);
});

async function openPlayingLibrary() {
  const opened = await openTestAccounts(override(audioServiceProvider, simulatedSound));
  const { container, clock } = opened;
  await opened.logInEverywhere();
  const { tracks } = await container.read(sourceManagerProvider).searchFrom('bilibili', 'Kumo', 5);
  const playlists = container.read(playlistServiceProvider);
  await playlists.addTracksToPlaylist((await playlists.createPlaylist('Old')).id, tracks);
  await container.read(layoutSettingsProvider.notifier).commitDetailPanelWidth(500);
  const music = container.read(audioControllerProvider.notifier);
  await music.addAllToQueue(tracks);
  void music.playAt(0);
  while (container.read(audioControllerProvider).positionMs < 1000) await clock.advance(250);

  const database = await container.read(databaseProvider.future);
  const filledCollections = async () => {
    const counts = await Promise.all(qorDatabaseSchemas.map((schema) => database.collection(schema).count()));
    return qorDatabaseSchemas.filter((_, index) => counts[index]).map(({ name }) => name);
  };
  return { ...opened, tracks, database, filledCollections };
}

it('leaves nothing of the library or the logins, whatever was at work', async () => {
  const { container, clock, secrets, standIn, tracks, database, filledCollections } = await openPlayingLibrary();
  const streams = container.read(streamResolutionServiceProvider);
  standIn.control.fail = { 'api.bilibili.com': { delayMs: 500 } };
  const late = tracks.slice(-1).map((track) => streams.resolvePrimary(track, true, 'download'));

  await resetAllData(container);
  await Promise.all(late);
  await clock.advance(30_000);

  expect(await filledCollections()).toEqual(['PlayQueue', 'Settings']);
  expect(await new QueueRepository(database).getOrCreate()).toMatchObject({ trackIds: [], lastPositionMs: 0 });
  expect([...secrets.entries.keys()]).toEqual([]);
  expect(container.read(audioControllerProvider)).toMatchObject({ isPlaying: false, playingTrack: null });
  await vi.waitFor(() => expect(container.read(layoutSettingsProvider).detailPanelWidth).toBe(412));
});

it('empties the library also when the logins cannot be reached', async () => {
  const { container, secrets, filledCollections } = await openPlayingLibrary();
  secrets.isLocked = true;
  await resetAllData(container);
  expect(await filledCollections()).toEqual(['PlayQueue', 'Settings']);
});
