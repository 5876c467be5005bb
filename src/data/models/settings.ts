import { type InitialFields, setFields } from './initial-fields';

const themeModes = ['system', 'light', 'dark'] as const;
export type ThemeMode = (typeof themeModes)[number];

/** From the best to the smallest; resolution starts at the chosen one and only ever goes down. */
export const audioQualityLevels = ['high', 'medium', 'low'] as const;
export type AudioQualityLevel = (typeof audioQualityLevels)[number];

/** The pictures that a download saves beside the sound. */
const downloadImageOptions = ['none', 'coverOnly', 'coverAndAvatar'] as const;
export type DownloadImageOption = (typeof downloadImageOptions)[number];

export const lyricsDisplayModes = ['original', 'preferTranslated', 'preferRomaji'] as const;
export type LyricsDisplayMode = (typeof lyricsDisplayModes)[number];

export const lyricsAiTitleParsingModes = ['off', 'alwaysAi', 'advancedAiSelect'] as const;
export type LyricsAiTitleParsingMode = (typeof lyricsAiTitleParsingModes)[number];

const audioFormats = ['opus', 'aac'] as const;
export type AudioFormat = (typeof audioFormats)[number];

/** Sound alone, sound muxed with the picture, or an HLS playlist. */
const streamTypes = ['audioOnly', 'muxed', 'hls'] as const;
export type StreamType = (typeof streamTypes)[number];

/** Stored code 1 belonged to a mode that is gone. */
const lyricsAiTitleParsingModeCodes: Readonly<Record<LyricsAiTitleParsingMode, number>> = {
  off: 0,
  alwaysAi: 2,
  advancedAiSelect: 3,
};

const defaultStreamPriorities: Readonly<Record<string, readonly StreamType[]>> = {
  bilibili: ['audioOnly', 'muxed'],
  youtube: ['audioOnly', 'muxed', 'hls'],
  netease: ['audioOnly'],
};

/** In the order in which they are asked until the person changes it. */
export const lyricsSources = ['netease', 'qqmusic', 'lrclib'] as const;
export type LyricsSourceId = (typeof lyricsSources)[number];

export const homeRankingSources: readonly string[] = ['bilibili', 'youtube', 'netease'];

/** How one service is played. */
export class SourceSettingsEntry {
  sourceId = '';
  /** A comma list of stream types; empty for the service's default order. */
  streamPriority = '';
  /** Requests for playback streams carry the login. */
  useAuthForPlay = false;

  constructor(fields: InitialFields<SourceSettingsEntry> = {}) {
    setFields<SourceSettingsEntry>(this, fields);
  }

  copy(): SourceSettingsEntry {
    return new SourceSettingsEntry(this);
  }

  toString(): string {
    const { sourceId, streamPriority, useAuthForPlay } = this;
    return `SourceSettingsEntry(${sourceId}, streamPriority: ${streamPriority}, useAuthForPlay: ${useAuthForPlay})`;
  }
}

/**
 * The application's whole configuration, a single record with the id 0. Lists are kept as comma texts and
 * choices as codes; the accessors give them as typed values and never fail on what is stored.
 * Colours are 32-bit ARGB numbers.
 */
export class Settings {
  id = 0;
  schemaVersion = 0;

  themeModeIndex = 0;
  /** Null for the theme's own colour. */
  primaryColor: number | null = null;
  fontFamily: string | null = null;
  /** "zh_CN", "zh_TW" or "en"; anything else follows the device. */
  locale: string | null = null;
  railExpanded = false;
  detailPanelExpanded = false;
  /** Logical pixels, 320 to 1600. */
  detailPanelWidth = 412;

  /** Limit of the picture cache, in MiB. */
  maxCacheSizeMB = 32;
  /** Null until the person chose a folder. */
  customDownloadDir: string | null = null;
  /** 1 to 5. */
  maxConcurrentDownloads = 3;
  downloadImageOptionIndex = 1;

  hotkeyConfig: string | null = null;
  minimizeToTrayOnClose = false;
  enableGlobalHotkeys = false;
  launchAtStartup = false;
  launchMinimized = false;

  autoScrollToCurrentTrack = false;
  rememberPlaybackPosition = true;
  /** Taken off the saved position at start-up. */
  restartRewindSeconds = 0;
  /** Taken off the saved position when the queue resumes after a track played in between. */
  tempPlayRewindSeconds = 10;
  preferredAudioDeviceId: string | null = null;
  preferredAudioDeviceName: string | null = null;

  audioQualityLevelIndex = 0;
  audioFormatPriority = 'opus,aac';
  sourceSettings: SourceSettingsEntry[] = [];

  /** Settings of version 1 kept each service's values in fields of its own; only the migration reads them. */
  youtubeStreamPriority = 'audioOnly,muxed,hls';
  bilibiliStreamPriority = 'audioOnly,muxed';
  neteaseStreamPriority = 'audioOnly';
  useBilibiliAuthForPlay = false;
  useYoutubeAuthForPlay = false;
  useNeteaseAuthForPlay = true;

  autoMatchLyrics = false;
  /** Automatic matching may take lyrics without times. */
  allowPlainLyricsAutoMatch = false;
  maxLyricsCacheFiles = 50;
  lyricsDisplayModeIndex = 0;
  lyricsSourcePriority = lyricsSources.join(',');
  disabledLyricsSources = 'lrclib';
  lyricsAiTitleParsingModeIndex = 0;
  /** Base address of a chat-completions service. */
  lyricsAiEndpoint = '';
  lyricsAiModel = '';
  lyricsAiTimeoutSeconds = 20;

  /** Null leaves each of these to the lyrics window. */
  lyricsWindowTextColor: number | null = null;
  lyricsWindowSecondaryTextColor: number | null = null;
  lyricsWindowInactiveTextOpacity: number | null = null;
  lyricsWindowOutlineEnabled: boolean | null = null;
  lyricsWindowOutlineColor: number | null = null;
  lyricsWindowOutlineWidth: number | null = null;
  lyricsWindowShadowEnabled: boolean | null = null;
  lyricsWindowShadowColor: number | null = null;
  lyricsWindowShadowBlurRadius: number | null = null;
  lyricsWindowShadowOffsetX: number | null = null;
  lyricsWindowShadowOffsetY: number | null = null;

  rankingRefreshIntervalMinutes = 60;
  homeRankingSourcePriority = 'bilibili,youtube,netease';
  disabledHomeRankingSources = '';
  radioRefreshIntervalMinutes = 5;

  constructor(fields: InitialFields<Settings> = {}) {
    setFields<Settings>(this, fields);
  }

  get themeMode(): ThemeMode {
    return themeModes[this.themeModeIndex] ?? 'system';
  }

  set themeMode(mode: ThemeMode) {
    this.themeModeIndex = themeModes.indexOf(mode);
  }

  get audioQualityLevel(): AudioQualityLevel {
    return audioQualityLevels[this.audioQualityLevelIndex] ?? 'high';
  }

  set audioQualityLevel(level: AudioQualityLevel) {
    this.audioQualityLevelIndex = audioQualityLevels.indexOf(level);
  }

  get downloadImageOption(): DownloadImageOption {
    return downloadImageOptions[this.downloadImageOptionIndex] ?? 'coverOnly';
  }

  set downloadImageOption(option: DownloadImageOption) {
    this.downloadImageOptionIndex = downloadImageOptions.indexOf(option);
  }

  get lyricsDisplayMode(): LyricsDisplayMode {
    return lyricsDisplayModes[this.lyricsDisplayModeIndex] ?? 'original';
  }

  set lyricsDisplayMode(mode: LyricsDisplayMode) {
    this.lyricsDisplayModeIndex = lyricsDisplayModes.indexOf(mode);
  }

  get lyricsAiTitleParsingMode(): LyricsAiTitleParsingMode {
    const code = this.lyricsAiTitleParsingModeIndex;
    return lyricsAiTitleParsingModes.find((mode) => lyricsAiTitleParsingModeCodes[mode] === code) ?? 'off';
  }

  set lyricsAiTitleParsingMode(mode: LyricsAiTitleParsingMode) {
    this.lyricsAiTitleParsingModeIndex = lyricsAiTitleParsingModeCodes[mode];
  }

  /** Every unknown format counts as AAC. */
  get audioFormatPriorityList(): AudioFormat[] {
    if (this.audioFormatPriority === '') return [...audioFormats];
    return splitList(this.audioFormatPriority).map((format) => (format === 'opus' ? 'opus' : 'aac'));
  }

  set audioFormatPriorityList(formats: readonly AudioFormat[]) {
    this.audioFormatPriority = formats.join(',');
  }

  get lyricsSourcePriorityList(): string[] {
    if (this.lyricsSourcePriority === '') return [...lyricsSources];
    return splitList(this.lyricsSourcePriority).filter((source) => source !== '');
  }

  set lyricsSourcePriorityList(sources: readonly string[]) {
    this.lyricsSourcePriority = sources.join(',');
  }

  get disabledLyricsSourcesSet(): Set<string> {
    return new Set(splitList(this.disabledLyricsSources).filter((source) => source !== ''));
  }

  set disabledLyricsSourcesSet(sources: ReadonlySet<string>) {
    this.disabledLyricsSources = [...sources].join(',');
  }

  get homeRankingSourcePriorityList(): string[] {
    return normalizeHomeRankingSourcePriority(this.homeRankingSourcePriority);
  }

  set homeRankingSourcePriorityList(sources: readonly string[]) {
    this.homeRankingSourcePriority = normalizeHomeRankingSourcePriority(sources.join(',')).join(',');
  }

  get disabledHomeRankingSourcesSet(): Set<string> {
    return normalizeDisabledHomeRankingSources(this.disabledHomeRankingSources);
  }

  set disabledHomeRankingSourcesSet(sources: ReadonlySet<string>) {
    this.disabledHomeRankingSources = [...normalizeDisabledHomeRankingSources([...sources].join(','))].join(',');
  }

  /** Never empty. */
  streamPriorityFor(sourceId: string): StreamType[] {
    const priority = parseStreamPriority(this.#entryFor(sourceId).streamPriority);
    return priority.length > 0 ? priority : defaultStreamPriorityFor(sourceId);
  }

  setStreamPriorityFor(sourceId: string, types: readonly StreamType[]): void {
    const entry = this.#entryFor(sourceId).copy();
    entry.streamPriority = types.join(',');
    this.#putEntry(entry);
  }

  useAuthForPlay(sourceId: string): boolean {
    return this.#entryFor(sourceId).useAuthForPlay;
  }

  setUseAuthForPlay(sourceId: string, useAuthForPlay: boolean): void {
    const entry = this.#entryFor(sourceId).copy();
    entry.useAuthForPlay = useAuthForPlay;
    this.#putEntry(entry);
  }

  toString(): string {
    return `Settings(themeMode: ${this.themeMode}, maxCacheSizeMB: ${this.maxCacheSizeMB})`;
  }

  #entryFor(sourceId: string): SourceSettingsEntry {
    return (
      this.sourceSettings.find((entry) => entry.sourceId === sourceId) ??
      new SourceSettingsEntry({
        sourceId,
        streamPriority: defaultStreamPriorityFor(sourceId).join(','),
        useAuthForPlay: defaultUseAuthForPlayFor(sourceId),
      })
    );
  }

  #putEntry(entry: SourceSettingsEntry): void {
    this.sourceSettings = [...this.sourceSettings.filter((other) => other.sourceId !== entry.sourceId), entry];
  }
}

/** Unknown and repeated types are left out, so the result may be empty. */
function parseStreamPriority(text: string): StreamType[] {
  const named = new Set(splitList(text));
  return [...named].filter((item): item is StreamType => streamTypes.some((type) => type === item));
}

export function defaultStreamPriorityFor(sourceId: string): StreamType[] {
  return [...(defaultStreamPriorities[sourceId] ?? ['audioOnly', 'muxed'])];
}

export function defaultUseAuthForPlayFor(sourceId: string): boolean {
  return sourceId === 'netease';
}

/** What is stored may name one that this version doesn't know. */
export function isLyricsSource(id: string): id is LyricsSourceId {
  return lyricsSources.some((source) => source === id);
}

/** Every ranking source once: the named ones first, in their order. */
export function normalizeHomeRankingSourcePriority(text: string): string[] {
  return [...new Set([...knownRankingSources(text), ...homeRankingSources])];
}

/** Never all of them: one ranking always stays on the home page. */
export function normalizeDisabledHomeRankingSources(text: string): Set<string> {
  const disabled = new Set(knownRankingSources(text));
  return disabled.size < homeRankingSources.length ? disabled : new Set();
}

function knownRankingSources(text: string): string[] {
  return splitList(text).filter((source) => homeRankingSources.includes(source));
}

function splitList(text: string): string[] {
  return text.split(',').map((item) => item.trim());
}
