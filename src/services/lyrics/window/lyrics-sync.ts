import type { LyricsDisplayMode, ThemeMode } from '../../../data/models/settings';
import type { ParsedLyrics } from '../lrc-parser';
import type { RunningPosition } from '../running-position';
import type { LyricsWindowStyle } from './lyrics-window-style';

// "lyrics_sync": all that the two windows say to each other. Both live in one page, so a message is a call.

export interface LyricsUpdate {
  readonly lyrics: ParsedLyrics | null;
  readonly offsetMs: number;
  readonly trackTitle: string | null;
  readonly trackArtist: string | null;
  readonly trackUniqueKey: string | null;
  /** Nothing is looked for or loaded any more. */
  readonly lyricsSettled: boolean;
  /** Why there are none, in words for the person, when they failed to load. */
  readonly lyricsFailure: string | null;
}

export interface PositionUpdate {
  readonly currentLineIndex: number;
  readonly position: Pick<RunningPosition, 'nowMs'>;
}

export interface ThemeUpdate {
  readonly themeMode: ThemeMode;
  readonly primaryColor: number | null;
  readonly fontFamily: string | null;
  readonly lyricsWindowStyle: LyricsWindowStyle;
}

export interface PlaybackUpdate {
  readonly isPlaying: boolean;
  readonly canPlayPrevious: boolean;
  readonly canPlayNext: boolean;
}

/** What the lyrics window is told. */
export interface LyricsWindowHandler {
  updateLyrics(update: LyricsUpdate): void;
  updatePosition(update: PositionUpdate): void;
  updateTheme(update: ThemeUpdate): void;
  updatePlaybackState(update: PlaybackUpdate): void;
  updateLyricsDisplayMode(mode: LyricsDisplayMode): void;
}

/** What the lyrics window asks for. It waits for no answer. */
export interface MainWindowHandler {
  changeLyricsWindowStyle(style: LyricsWindowStyle): void;
  resetLyricsWindowStyle(): void;
  changeLyricsDisplayMode(mode: LyricsDisplayMode): void;
  adjustOffset(trackUniqueKey: string, newOffsetMs: number): void;
  resetOffset(trackUniqueKey: string): void;
  seekTo(timestampMs: number, offsetMs: number): void;
  playPause(): void;
  next(): void;
  previous(): void;
  requestHide(): void;
}
