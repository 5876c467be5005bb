import { settingsRepositoryProvider } from '../../data/repositories/settings-repository';
import { platformProvider } from '../../platform-provider';
import { LyricsCacheService } from '../../services/lyrics/cache/lyrics-cache-service';
import { provider } from '../../state/provider';

export const lyricsCacheServiceProvider = provider('lyricsCacheService', (ref) => {
  const settings = ref.watch(settingsRepositoryProvider);
  const cache = new LyricsCacheService(
    ref.watch(platformProvider),
    async () => (await settings.get()).maxLyricsCacheFiles,
  );
  ref.onDispose(() => cache.dispose());
  return cache;
});
