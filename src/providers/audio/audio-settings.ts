import { Logger } from '../../core/logging/logger';
import {
  type AudioFormat,
  type AudioQualityLevel,
  defaultStreamPriorityFor,
  defaultUseAuthForPlayFor,
  type LyricsAiTitleParsingMode,
  lyricsSources,
  type Settings,
  type StreamType,
} from '../../data/models/settings';
import { settingsRepositoryProvider } from '../../data/repositories/settings-repository';
import { platformProvider } from '../../platform-provider';
import { DEFAULT_AI_TIMEOUT_SECONDS, positiveTimeout } from '../../services/lyrics/ai/lyrics-ai-config';
import { LyricsAiKey, unlessUnavailable } from '../../services/lyrics/ai/lyrics-ai-key';
import { Notifier } from '../../state/notifier';
import { notifierProvider, provider } from '../../state/provider';

const log = new Logger('AudioSettingsNotifier');

const sourceIds = ['bilibili', 'youtube', 'netease'];

export interface AudioSettingsState {
  readonly qualityLevel: AudioQualityLevel;
  readonly formatPriority: readonly AudioFormat[];
  /** By service; one that is missing has its default order. */
  readonly streamPriority: Readonly<Record<string, readonly StreamType[]>>;
  /** By service: whether requests for streams carry the login. */
  readonly useAuthForPlay: Readonly<Record<string, boolean>>;
  readonly autoMatchLyrics: boolean;
  readonly lyricsSourceOrder: readonly string[];
  readonly disabledLyricsSources: ReadonlySet<string>;
  readonly allowPlainLyricsAutoMatch: boolean;
  readonly lyricsAiTitleParsingMode: LyricsAiTitleParsingMode;
  readonly lyricsAiEndpoint: string;
  readonly lyricsAiModel: string;
  readonly lyricsAiTimeoutSeconds: number;
  /** All that the state tells of the key itself: that there is one for the endpoint's server. */
  readonly lyricsAiApiKeyConfigured: boolean;
  readonly secureStorageUnavailable: boolean;
  /** Until the stored settings are known; changes do nothing before. */
  readonly isLoading: boolean;
}

const initialState: AudioSettingsState = {
  qualityLevel: 'high',
  formatPriority: ['opus', 'aac'],
  streamPriority: {},
  useAuthForPlay: {},
  autoMatchLyrics: true,
  lyricsSourceOrder: lyricsSources,
  disabledLyricsSources: new Set(['lrclib']),
  allowPlainLyricsAutoMatch: false,
  lyricsAiTitleParsingMode: 'off',
  lyricsAiEndpoint: '',
  lyricsAiModel: '',
  lyricsAiTimeoutSeconds: DEFAULT_AI_TIMEOUT_SECONDS,
  lyricsAiApiKeyConfigured: false,
  secureStorageUnavailable: false,
  isLoading: true,
};

export function streamPriorityOf({ streamPriority }: AudioSettingsState, sourceId: string): readonly StreamType[] {
  return streamPriority[sourceId] ?? defaultStreamPriorityFor(sourceId);
}

export function authForPlayOf({ useAuthForPlay }: AudioSettingsState, sourceId: string): boolean {
  return useAuthForPlay[sourceId] ?? defaultUseAuthForPlayFor(sourceId);
}

/** How streams are picked and lyrics are found. Both read what is stored, so that a change counts from then on. */
export class AudioSettingsNotifier extends Notifier<AudioSettingsState> {
  protected build(): AudioSettingsState {
    this.ref.watch(settingsRepositoryProvider);
    void this.#load();
    return initialState;
  }

  setQualityLevel(qualityLevel: AudioQualityLevel): Promise<void> {
    return this.#store({ qualityLevel }, (settings) => {
      settings.audioQualityLevel = qualityLevel;
    });
  }

  /** Lists and switches show their change at once, and fall back when it can't be stored. */
  setFormatPriority(formatPriority: readonly AudioFormat[]): Promise<void> {
    return this.#show({ formatPriority }, (settings) => {
      settings.audioFormatPriorityList = [...formatPriority];
    });
  }

  setStreamPriority(sourceId: string, types: readonly StreamType[]): Promise<void> {
    const streamPriority = { ...this.state.streamPriority, [sourceId]: types };
    return this.#show({ streamPriority }, (settings) => settings.setStreamPriorityFor(sourceId, types));
  }

  setAuthForPlay(sourceId: string, isUsed: boolean): Promise<void> {
    const useAuthForPlay = { ...this.state.useAuthForPlay, [sourceId]: isUsed };
    return this.#show({ useAuthForPlay }, (settings) => settings.setUseAuthForPlay(sourceId, isUsed));
  }

  setAutoMatchLyrics(autoMatchLyrics: boolean): Promise<void> {
    return this.#store({ autoMatchLyrics }, (settings) => {
      settings.autoMatchLyrics = autoMatchLyrics;
    });
  }

  setLyricsSourceOrder(lyricsSourceOrder: readonly string[]): Promise<void> {
    return this.#show({ lyricsSourceOrder }, (settings) => {
      settings.lyricsSourcePriorityList = [...lyricsSourceOrder];
    });
  }

  toggleLyricsSource(source: string, isEnabled: boolean): Promise<void> {
    const disabledLyricsSources = new Set(this.state.disabledLyricsSources);
    if (isEnabled) disabledLyricsSources.delete(source);
    else disabledLyricsSources.add(source);
    return this.#show({ disabledLyricsSources }, (settings) => {
      settings.disabledLyricsSourcesSet = disabledLyricsSources;
    });
  }

  setAllowPlainLyricsAutoMatch(allowPlainLyricsAutoMatch: boolean): Promise<void> {
    return this.#store({ allowPlainLyricsAutoMatch }, (settings) => {
      settings.allowPlainLyricsAutoMatch = allowPlainLyricsAutoMatch;
    });
  }

  setLyricsAiTitleParsingMode(lyricsAiTitleParsingMode: LyricsAiTitleParsingMode): Promise<void> {
    return this.#store({ lyricsAiTitleParsingMode }, (settings) => {
      settings.lyricsAiTitleParsingMode = lyricsAiTitleParsingMode;
    });
  }

  async setLyricsAiEndpoint(text: string): Promise<void> {
    const lyricsAiEndpoint = text.trim();
    if (this.state.isLoading || lyricsAiEndpoint === this.state.lyricsAiEndpoint) return;
    const key = await unlessUnavailable(
      this.#aiKey.bindIfUnbound(lyricsAiEndpoint).then(() => this.#aiKey.read(lyricsAiEndpoint)),
    );
    await this.#store({ lyricsAiEndpoint, lyricsAiApiKeyConfigured: Boolean(key) }, (settings) => {
      settings.lyricsAiEndpoint = lyricsAiEndpoint;
    });
  }

  setLyricsAiModel(text: string): Promise<void> {
    const lyricsAiModel = text.trim();
    return this.#store({ lyricsAiModel }, (settings) => {
      settings.lyricsAiModel = lyricsAiModel;
    });
  }

  setLyricsAiTimeoutSeconds(seconds: number): Promise<void> {
    const lyricsAiTimeoutSeconds = positiveTimeout(seconds);
    return this.#store({ lyricsAiTimeoutSeconds }, (settings) => {
      settings.lyricsAiTimeoutSeconds = lyricsAiTimeoutSeconds;
    });
  }

  /** Blank forgets it. */
  async setLyricsAiApiKey(key: string): Promise<void> {
    if (this.state.isLoading) return;
    await this.#aiKey.save(key, this.state.lyricsAiEndpoint);
    this.state = { ...this.state, lyricsAiApiKeyConfigured: key.trim() !== '' };
  }

  /** Stores first: a failure is the caller's. */
  async #store(change: Partial<AudioSettingsState>, apply: (settings: Settings) => void): Promise<void> {
    if (this.state.isLoading) return;
    await this.ref.read(settingsRepositoryProvider).update(apply);
    this.state = { ...this.state, ...change };
  }

  /** Shows first, and takes it back when it can't be stored. */
  async #show(change: Partial<AudioSettingsState>, apply: (settings: Settings) => void): Promise<void> {
    if (this.state.isLoading) return;
    const before = this.state;
    this.state = { ...before, ...change };
    try {
      await this.ref.read(settingsRepositoryProvider).update(apply);
    } catch (error) {
      log.error('Failed to store an audio setting', error);
      const undone = Object.keys(change).map((name) => [name, before[name as keyof AudioSettingsState]]);
      this.state = { ...this.state, ...Object.fromEntries(undone) };
    }
  }

  get #aiKey(): LyricsAiKey {
    return new LyricsAiKey(this.ref.read(platformProvider).secrets);
  }

  async #load(): Promise<void> {
    const { ref } = this;
    const settings = await ref.read(settingsRepositoryProvider).get();
    const key = await unlessUnavailable(this.#aiKey.read(settings.lyricsAiEndpoint));
    if (!ref.mounted) return;
    this.state = {
      qualityLevel: settings.audioQualityLevel,
      formatPriority: settings.audioFormatPriorityList,
      streamPriority: Object.fromEntries(sourceIds.map((id) => [id, settings.streamPriorityFor(id)])),
      useAuthForPlay: Object.fromEntries(sourceIds.map((id) => [id, settings.useAuthForPlay(id)])),
      autoMatchLyrics: settings.autoMatchLyrics,
      lyricsSourceOrder: settings.lyricsSourcePriorityList,
      disabledLyricsSources: settings.disabledLyricsSourcesSet,
      allowPlainLyricsAutoMatch: settings.allowPlainLyricsAutoMatch,
      lyricsAiTitleParsingMode: settings.lyricsAiTitleParsingMode,
      lyricsAiEndpoint: settings.lyricsAiEndpoint.trim(),
      lyricsAiModel: settings.lyricsAiModel.trim(),
      lyricsAiTimeoutSeconds: positiveTimeout(settings.lyricsAiTimeoutSeconds),
      lyricsAiApiKeyConfigured: Boolean(key),
      secureStorageUnavailable: key === null,
      isLoading: false,
    };
  }
}

export const audioSettingsProvider = notifierProvider('audioSettings', () => new AudioSettingsNotifier());

export const lyricsSourceOrderProvider = provider('lyricsSourceOrder', (ref) =>
  ref.watch(audioSettingsProvider, (settings) => settings.lyricsSourceOrder),
);

export const disabledLyricsSourcesProvider = provider('disabledLyricsSources', (ref) =>
  ref.watch(audioSettingsProvider, (settings) => settings.disabledLyricsSources),
);
