import type { LyricsAiTitleParsingMode, Settings } from '../../../data/models/settings';
import { type LyricsAiKey, unlessUnavailable } from './lyrics-ai-key';

export const DEFAULT_AI_TIMEOUT_SECONDS = 20;

/** The texts are trimmed, and empty where nothing is set. */
export interface LyricsAiConfig {
  readonly mode: LyricsAiTitleParsingMode;
  readonly endpoint: string;
  readonly apiKey: string;
  readonly model: string;
  readonly timeoutSeconds: number;
}

export function isComplete({ endpoint, apiKey, model }: LyricsAiConfig): boolean {
  return endpoint !== '' && apiKey !== '' && model !== '';
}

export function positiveTimeout(seconds: number): number {
  return seconds > 0 ? seconds : DEFAULT_AI_TIMEOUT_SECONDS;
}

/** Joins the stored settings with the key from the store of secrets. */
export class LyricsAiConfigService {
  readonly #loadSettings: () => Promise<Settings>;
  readonly #key: LyricsAiKey;

  constructor(loadSettings: () => Promise<Settings>, key: LyricsAiKey) {
    this.#loadSettings = loadSettings;
    this.#key = key;
  }

  /** A store that can't be read counts as one without a key. */
  async loadConfig(): Promise<LyricsAiConfig> {
    const settings = await this.#loadSettings();
    const endpoint = settings.lyricsAiEndpoint.trim();
    const apiKey = (await unlessUnavailable(this.#key.read(endpoint))) ?? '';
    return {
      mode: settings.lyricsAiTitleParsingMode,
      endpoint,
      apiKey,
      model: settings.lyricsAiModel.trim(),
      timeoutSeconds: positiveTimeout(settings.lyricsAiTimeoutSeconds),
    };
  }
}
