import { platformProvider } from '../../platform-provider';
import { LrclibSource } from '../../services/lyrics/sources/lrclib-source';
import type { LyricsSources } from '../../services/lyrics/sources/lyrics-source';
import { NeteaseSource } from '../../services/lyrics/sources/netease-source';
import { QQMusicSource } from '../../services/lyrics/sources/qq-music-source';
import { provider } from '../../state/provider';

export const lyricsSourcesProvider = provider('lyricsSources', (ref): LyricsSources => {
  const { http } = ref.watch(platformProvider);
  return { netease: new NeteaseSource(http), qqmusic: new QQMusicSource(http), lrclib: new LrclibSource(http) };
});
