import { BrowserRouter } from 'react-router';
import { databaseProvider } from './data/database/database-provider';
import { imageCacheLimitProvider } from './providers/settings/image-cache';
import { localeProvider } from './providers/settings/locale';
import { preloadedSettingsProvider } from './providers/settings/preloaded';
import { themeProvider } from './providers/settings/theme';
import { useWatch } from './state/react';
import { AppShell } from './ui/app-shell';
import { NavigationScope } from './ui/navigation/navigation';
import { StartFailure, StartProgress } from './ui/start-view';
import { AppThemeScope } from './ui/theme/app-theme-scope';
import { DialogHost } from './ui/widgets/dialogs/dialog-host';

/** Waits for the library, then shows the application. */
export function App() {
  const database = useWatch(databaseProvider);
  const preloaded = useWatch(preloadedSettingsProvider);
  if (database.status === 'data') return <OpenApp />;
  return (
    <AppThemeScope choices={preloaded}>
      {database.status === 'error' ? <StartFailure error={database.error} /> : <StartProgress />}
    </AppThemeScope>
  );
}

function OpenApp() {
  const theme = useWatch(themeProvider);
  // They apply what is stored, now and when it is chosen anew.
  useWatch(localeProvider);
  useWatch(imageCacheLimitProvider);
  return (
    <AppThemeScope choices={theme}>
      {/* As a transition, a change of page would begin anew at each tick of the music and of the downloads. */}
      <BrowserRouter useTransitions={false}>
        <NavigationScope>
          <DialogHost>
            <AppShell />
          </DialogHost>
        </NavigationScope>
      </BrowserRouter>
    </AppThemeScope>
  );
}
