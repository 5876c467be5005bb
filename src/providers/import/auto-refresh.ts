import { playlistRepositoryProvider } from '../../data/repositories/playlist-repository';
import { platformProvider } from '../../platform-provider';
import { AutoRefreshService } from '../../services/import/auto-refresh-service';
import { provider } from '../../state/provider';
import { connectivityProvider } from '../system/connectivity';
import { refreshManagerProvider } from './refresh-manager';

export const autoRefreshServiceProvider = provider('autoRefreshService', (ref) => {
  const service = new AutoRefreshService(
    ref.watch(playlistRepositoryProvider),
    (playlist) => ref.read(refreshManagerProvider.notifier).refreshPlaylist(playlist, { isAutomatic: true }),
    ref.read(connectivityProvider.notifier),
    ref.watch(platformProvider).clock,
  );
  service.start();
  ref.onDispose(() => service.stop());
  return service;
});
