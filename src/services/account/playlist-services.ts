import { trackRepositoryProvider } from '../../data/repositories/track-repository';
import { youtubeWebClientProvider } from '../../data/sources/youtube/youtube-web-client-provider';
import { platformProvider } from '../../platform-provider';
import { provider } from '../../state/provider';
import {
  bilibiliAccountServiceProvider,
  neteaseAccountServiceProvider,
  youtubeAccountServiceProvider,
} from './account-services';
import { BilibiliFavoritesService } from './bilibili/bilibili-favorites-service';
import { NeteasePlaylistService } from './netease/netease-playlist-service';
import { YouTubePlaylistService } from './youtube/youtube-playlist-service';

export const bilibiliFavoritesServiceProvider = provider(
  'bilibiliFavoritesService',
  (ref) =>
    new BilibiliFavoritesService(
      ref.watch(platformProvider),
      ref.watch(bilibiliAccountServiceProvider),
      ref.watch(trackRepositoryProvider),
    ),
);

export const youtubePlaylistServiceProvider = provider(
  'youtubePlaylistService',
  (ref) =>
    new YouTubePlaylistService(
      ref.watch(platformProvider).http,
      ref.watch(youtubeAccountServiceProvider),
      ref.watch(youtubeWebClientProvider),
    ),
);

export const neteasePlaylistServiceProvider = provider(
  'neteasePlaylistService',
  (ref) => new NeteasePlaylistService(ref.watch(platformProvider).http, ref.watch(neteaseAccountServiceProvider)),
);
