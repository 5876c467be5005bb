import type { ImportResult } from '../../services/backup/backup-import';
import type { Container } from '../../state/container';
import type { Provider } from '../../state/provider';
import { audioSettingsProvider } from '../audio/audio-settings';
import { playbackSettingsProvider } from '../audio/playback-settings';
import { downloadPathProvider } from '../download/download-path';
import { downloadSettingsProvider } from '../download/download-settings';
import { lyricsDisplayModeProvider } from '../lyrics/lyrics-display-mode';
import { lyricsWindowStyleProvider } from '../lyrics/lyrics-window-style';
import { radioRefreshServiceProvider } from '../radio/radio-refresh';
import { searchHistoryManagerProvider } from '../search/search-history';
import { homeRankingSettingsProvider } from '../settings/home-ranking';
import { imageCacheLimitProvider } from '../settings/image-cache';
import { layoutSettingsProvider } from '../settings/layout';
import { localeProvider } from '../settings/locale';
import { lyricsCacheLimitProvider } from '../settings/lyrics-cache-limit';
import { refreshSettingsProvider } from '../settings/refresh';
import { themeProvider } from '../settings/theme';

/**
 * Every provider that keeps a copy of stored settings. If one is missing here, it keeps the old values after a restore,
 * and may save them again.
 */
const settingsHolders: readonly Provider<unknown>[] = [
  themeProvider,
  localeProvider,
  playbackSettingsProvider,
  audioSettingsProvider,
  refreshSettingsProvider,
  homeRankingSettingsProvider,
  imageCacheLimitProvider,
  lyricsCacheLimitProvider,
  lyricsDisplayModeProvider,
  lyricsWindowStyleProvider,
  layoutSettingsProvider,
  downloadSettingsProvider,
  downloadPathProvider,
];

/** Reloads the state that a restored backup has changed. Providers that watch the database update themselves. */
export function reloadAfterRestore(container: Container, result: ImportResult): void {
  const stale = [
    ...(result.settingsImported ? settingsHolders : []),
    ...(result.searchHistoryImported > 0 ? [searchHistoryManagerProvider] : []),
  ];
  for (const provider of stale) container.invalidate(provider);
  // Backups don't contain the live status of stations.
  if (result.radioStationsImported > 0) container.read(radioRefreshServiceProvider).refreshAnew();
}

/** Call after deleting all records. */
export function reloadEverything(container: Container): void {
  for (const provider of [...settingsHolders, searchHistoryManagerProvider]) container.invalidate(provider);
}
