import { platformProvider } from '../../platform-provider';
import { LrclibSource } from '../../services/lyrics/sources/lrclib-source';
import { NeteaseSource } from '../../services/lyrics/sources/netease-source';
import { QQMusicSource } from '../../services/lyrics/sources/qq-music-source';
import { provider } from '../../state/provider';

export const lrclibSourceProvider = provider(
  'lrclibSource',
  (ref) => new LrclibSource(ref.watch(platformProvider).http),
);

export const neteaseSourceProvider = provider(
  'neteaseSource',
  (ref) => new NeteaseSource(ref.watch(platformProvider).http),
);

export const qqmusicSourceProvider = provider(
  'qqmusicSource',
  (ref) => new QQMusicSource(ref.watch(platformProvider).http),
);
