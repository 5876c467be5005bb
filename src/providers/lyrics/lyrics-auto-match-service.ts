import { lyricsRepositoryProvider } from '../../data/repositories/lyrics-repository';
import { lyricsTitleParseCacheRepositoryProvider } from '../../data/repositories/lyrics-title-parse-cache-repository';
import { platformProvider } from '../../platform-provider';
import { AiTitles } from '../../services/lyrics/matching/ai-titles';
import { LyricsAutoMatchService } from '../../services/lyrics/matching/lyrics-auto-match-service';
import { LyricsLookup } from '../../services/lyrics/matching/lyrics-lookup';
import { RegexTitleParser, type TitleParser } from '../../services/lyrics/matching/title-parser';
import { provider } from '../../state/provider';
import { aiLyricsSelectorProvider, aiTitleParserProvider, lyricsAiConfigServiceProvider } from './lyrics-ai';
import { lyricsCacheServiceProvider } from './lyrics-cache';
import { lyricsSourcesProvider } from './lyrics-sources';

const titleParserProvider = provider<TitleParser>('titleParser', () => new RegexTitleParser());

export const lyricsAutoMatchServiceProvider = provider('lyricsAutoMatchService', (ref) => {
  const { clock } = ref.watch(platformProvider);
  const aiConfig = ref.watch(lyricsAiConfigServiceProvider);
  return new LyricsAutoMatchService({
    lookup: new LyricsLookup(ref.watch(lyricsSourcesProvider), clock),
    matches: ref.watch(lyricsRepositoryProvider),
    cache: ref.watch(lyricsCacheServiceProvider),
    titleParser: ref.watch(titleParserProvider),
    aiTitles: new AiTitles(ref.watch(aiTitleParserProvider), ref.watch(lyricsTitleParseCacheRepositoryProvider)),
    aiSelector: ref.watch(aiLyricsSelectorProvider),
    loadAiConfig: () => aiConfig.loadConfig(),
    clock,
  });
});
