import { radioRepositoryProvider } from '../../data/repositories/radio-repository';
import { platformProvider } from '../../platform-provider';
import { RadioRefreshService } from '../../services/radio/radio-refresh-service';
import { radioSourceProvider } from '../../services/radio/radio-source';
import { provider } from '../../state/provider';
import { type RefreshIntervals, refreshIntervalsProvider } from '../settings/refresh';
import { connectivityProvider } from '../system/connectivity';

/**
 * Checks at the configured interval which stations are live, starting at the provider's first read. While the window is
 * hidden, checks only the station that playback is waiting for.
 */
export const radioRefreshServiceProvider = provider('radioRefreshService', (ref) => {
  const { clock, page } = ref.watch(platformProvider);
  const service = new RadioRefreshService(ref.watch(radioRepositoryProvider), ref.watch(radioSourceProvider), clock);
  ref.onDispose(() => service.dispose());

  const followInterval = (intervals: RefreshIntervals | null) => {
    if (intervals) service.updateRefreshInterval(intervals.radioRefreshIntervalMinutes * 60_000);
  };
  followInterval(ref.read(refreshIntervalsProvider));
  ref.listen(refreshIntervalsProvider, followInterval);

  const followVisibility = () => (page.isVisible() ? service.resume() : service.pause());
  followVisibility();
  ref.onDispose(page.onVisibilityChange(followVisibility));

  const { onNetworkRecovered } = ref.read(connectivityProvider.notifier);
  ref.onDispose(onNetworkRecovered.listen(() => service.onNetworkRecovered()));

  service.start();
  return service;
});
