import type { RequestHeaders } from '../../data/sources/capabilities';
import { SourceHttpPolicy } from '../../data/sources/source-http-policy';
import { YoutubeApiClient } from '../../youtube_harvest/reverse_engineering/youtube-config';
import type { StreamRow } from './stream-rows';

const { android, androidVr, ios, mediaConnect, mweb, tv, visionOs, webSafari } = YoutubeApiClient;

/** Which clients are asked for streams. The one that playback asks first comes first. */
export const clientCombinations = {
  visionOs: [visionOs],
  'ios+safari+android': [ios, webSafari, android],
  'tv+safari': [tv, webSafari],
  'tv only': [tv],
  'safari only': [webSafari],
  'ios only': [ios],
  mediaConnect: [mediaConnect],
  mweb: [mweb],
  androidVr: [androidVr],
} as const;

/** What is sent with the request for a stream. */
export const headerModes = {
  none: () => ({}),
  /** As playback does. */
  browser: ({ userAgent }) => SourceHttpPolicy.mediaHeaders('youtube', userAgent),
  android: () => ({ 'User-Agent': 'com.google.android.youtube/19.09.37 (Linux; U; Android 14) gzip' }),
  ios: () => ({ 'User-Agent': 'com.google.ios.youtube/19.09.3 (iPhone; CPU iPhone OS 17_2 like Mac OS X)' }),
} as const satisfies Record<string, (stream: Pick<StreamRow, 'userAgent'>) => RequestHeaders>;

export type ClientCombination = keyof typeof clientCombinations;
export type HeaderMode = keyof typeof headerModes;

export const clientCombinationNames = Object.keys(clientCombinations) as readonly ClientCombination[];
export const headerModeNames = Object.keys(headerModes) as readonly HeaderMode[];
