import { radioRepositoryProvider } from '../../data/repositories/radio-repository';
import { platformProvider } from '../../platform-provider';
import { knownOf } from '../../state/async-value';
import { futureProvider, provider, streamProvider } from '../../state/provider';
import { audioControllerProvider } from '../audio/audio-controller';
import { recentPlayHistoryProvider } from '../history/play-history';
import { allPlaylistsProvider } from '../library/playlist-list';
import { homeRankingSettingsProvider } from '../settings/home-ranking';

/** A player that starts slower than this is not waited for. */
const QUEUE_WAIT_MS = 500;

/** Tells whether the radio needs room, long before its controller is loaded. */
export const storedStationsProvider = streamProvider(
  'storedStations',
  (ref) => ref.watch(radioRepositoryProvider).watchAll(),
  { autoDispose: true },
);

const queueRestoreProvider = futureProvider('queueRestore', (ref) =>
  Promise.race([
    ref.read(audioControllerProvider.notifier).initialize(),
    ref.read(platformProvider).clock.delay(QUEUE_WAIT_MS),
  ]),
);

/** Whether it is known which sections the home page has, so that none pushes another aside. No service is asked. */
export const isHomeLayoutKnownProvider = provider(
  'isHomeLayoutKnown',
  (ref) =>
    [
      !ref.watch(homeRankingSettingsProvider, ({ isLoading }) => isLoading),
      ref.watch(allPlaylistsProvider, knownOf),
      ref.watch(storedStationsProvider, knownOf),
      ref.watch(queueRestoreProvider, knownOf),
      ref.watch(recentPlayHistoryProvider, knownOf),
    ].every(Boolean),
  { autoDispose: true },
);
