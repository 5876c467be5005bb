import { accountStatusCheckProvider, refusedLoginCheckProvider } from './providers/account/account-checks';
import { playbackSettingsProvider } from './providers/audio/playback-settings';
import { soundShortageProvider } from './providers/audio/sound-shortage';
import { startupDownloadSyncProvider } from './providers/download/startup-download-sync';
import { autoRefreshServiceProvider } from './providers/import/auto-refresh';
import { currentLyricsMatchProvider } from './providers/lyrics/lyrics-match';
import { radioControllerProvider } from './providers/radio/radio-controller';
import type { Container } from './state/container';
import type { Provider } from './state/provider';
import { offerLyricsWindowToHost } from './ui/lyrics-window/lyrics-window-service';
import { keepWindowGround } from './ui/theme/window-ground';

/** What is at work for as long as QOR runs, whichever page is shown. Making a provider starts its work. */
const work: readonly Provider<unknown>[] = [
  playbackSettingsProvider,
  soundShortageProvider,
  accountStatusCheckProvider,
  refusedLoginCheckProvider,
  radioControllerProvider,
  autoRefreshServiceProvider,
  startupDownloadSyncProvider,
  // Known before the player opens, which has a column for lyrics or none.
  currentLyricsMatchProvider,
];

/** Once the library is open and the first screen stands. */
export function startBackgroundWork(container: Container): void {
  // One that is listened to is made anew when what it depends on has changed.
  for (const provider of work) container.listen(provider, () => {});
  offerLyricsWindowToHost(container);
  keepWindowGround(container);
}
