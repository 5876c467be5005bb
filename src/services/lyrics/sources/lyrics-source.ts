import type { LyricsSourceId } from '../../../data/models/settings';
import type { LyricsResult } from '../lyrics-result';
import type { ChooseSong } from './results-with-lyrics';

export interface LyricsSearchOptions {
  /** Where the words are its names. */
  readonly song?: { readonly trackName: string; readonly artistName: string };
  readonly limit?: number;
  readonly choose?: ChooseSong;
}

export interface LyricsSource {
  searchLyrics(words: string, options?: LyricsSearchOptions): Promise<LyricsResult[]>;
  /** Null when there are none; it fails when they can't be had. */
  getLyricsResult(id: string): Promise<LyricsResult | null>;
}

export type LyricsSources = Readonly<Record<LyricsSourceId, LyricsSource>>;
