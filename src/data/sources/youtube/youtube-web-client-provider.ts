import { platformProvider } from '../../../platform-provider';
import { provider } from '../../../state/provider';
import { YoutubeWebClient } from '../../../youtube_harvest/reverse_engineering/youtube-web-client';

/** Shared by all requests, so that they don't each look up the site's client version. */
export const youtubeWebClientProvider = provider('youtubeWebClient', (ref) => {
  const { http, clock } = ref.watch(platformProvider);
  return new YoutubeWebClient(http, clock);
});
