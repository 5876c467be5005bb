import { createRoot } from 'react-dom/client';
import { App } from './app';
import { databaseProvider } from './data/database/database-provider';
import { followDeviceLocale } from './i18n/texts';
import { BrowserClock } from './platform/browser/browser-clock';
import { browserPage } from './platform/browser/browser-page';
import { connectToHost } from './platform/browser/connect';
import type { Platform } from './platform/platform';
import { platformProvider } from './platform-provider';
import { preloadedThemeProvider, preloadThemeSettings } from './providers/settings/theme';
import { logUncaughtError, logUncaughtErrors, startLogFile } from './start-logging';
import { Container, overrideWithValue } from './state/container';
import { ContainerScope } from './state/react';
import { loadPagesAhead } from './ui/navigation/routes';
import { type Absence, AbsentView } from './ui/start-view';
import { AppThemeScope } from './ui/theme/app-theme-scope';

/** A library that opens within this time needs no sign of progress. */
const BLINK_MS = 200;
/** Then the first screen stands, and there is time for what may be wanted next. */
const FIRST_SCREEN_MS = 1000;

const root = createRoot(document.getElementById('root') as HTMLElement);
const clock = new BrowserClock();

logUncaughtErrors();
await start({ takeOver: false });

/** Runs the application until another window takes over or the host ends. */
async function start({ takeOver }: { takeOver: boolean }): Promise<void> {
  const [connection] = await Promise.all([connectToHost({ takeOver }), followDeviceLocale(browserPage)]);
  if (connection.kind !== 'connected') {
    showAbsence(connection.kind === 'occupied' ? 'occupied' : 'ended');
    return;
  }
  const platform: Platform = { ...connection.host, clock, page: browserPage };
  const [theme] = await Promise.all([preloadThemeSettings(platform), startLogFile(platform)]);
  const container = new Container({
    overrides: [overrideWithValue(platformProvider, platform), overrideWithValue(preloadedThemeProvider, theme)],
    onError: logUncaughtError,
  });
  await Promise.race([container.read(databaseProvider.future).catch(() => {}), clock.delay(BLINK_MS)]);
  root.render(
    <ContainerScope container={container}>
      <App />
    </ContainerScope>,
  );
  clock.after(FIRST_SCREEN_MS, () => void loadPagesAhead());
  showAbsence(await connection.lost);
  container.dispose();
}

function showAbsence(reason: Absence): void {
  root.render(
    <AppThemeScope choices={{ themeMode: 'system', primaryColor: null, fontFamily: null }}>
      <AbsentView reason={reason} onUseHere={() => void start({ takeOver: true })} />
    </AppThemeScope>,
  );
}
