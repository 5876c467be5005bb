import { HttpClient } from '../../core/http/http-client';
import { settingsRepositoryProvider } from '../../data/repositories/settings-repository';
import { platformProvider } from '../../platform-provider';
import { AiLyricsSelector } from '../../services/lyrics/ai/ai-lyrics-selector';
import { AiTitleParser } from '../../services/lyrics/ai/ai-title-parser';
import { LyricsAiConfigService } from '../../services/lyrics/ai/lyrics-ai-config';
import { LyricsAiKey } from '../../services/lyrics/ai/lyrics-ai-key';
import { provider } from '../../state/provider';

export const lyricsAiConfigServiceProvider = provider('lyricsAiConfigService', (ref) => {
  const settings = ref.watch(settingsRepositoryProvider);
  return new LyricsAiConfigService(() => settings.get(), new LyricsAiKey(ref.watch(platformProvider).secrets));
});

export const aiTitleParserProvider = provider(
  'aiTitleParser',
  (ref) => new AiTitleParser(new HttpClient(ref.watch(platformProvider).http)),
);

export const aiLyricsSelectorProvider = provider(
  'aiLyricsSelector',
  (ref) => new AiLyricsSelector(new HttpClient(ref.watch(platformProvider).http)),
);
