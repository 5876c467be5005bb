import createCache, { type EmotionCache } from '@emotion/cache';
import { CacheProvider } from '@emotion/react';
import { CssBaseline, type Theme, ThemeProvider, useMediaQuery } from '@mui/material';
import { type ReactNode, startTransition, useEffect, useMemo, useState } from 'react';
import { flushSync } from 'react-dom';
import type { ThemeChoices } from '../../providers/settings/theme';
import { createAppTheme } from './app-theme';
import { hexOf } from './argb';

/** The page's security policy takes styles only under this number, which the host writes into the page. */
const nonce = document.querySelector<HTMLMetaElement>('meta[name="style-nonce"]')?.content;
const styles = createStyleCache('qor', document.head);

/** One for each window. */
export function createStyleCache(key: string, head: HTMLElement): EmotionCache {
  return createCache({ key, container: head, ...(nonce ? { nonce } : {}) });
}

/** The system's brightness is asked of the main window: picture-in-picture always says that it is dark. */
export function useAppTheme({ themeMode, primaryColor, fontFamily }: ThemeChoices): Theme {
  const prefersDark = useMediaQuery('(prefers-color-scheme: dark)', { noSsr: true });
  const brightness = themeMode === 'system' ? (prefersDark ? 'dark' : 'light') : themeMode;
  return useMemo(
    () => createAppTheme({ brightness, primaryColor: primaryColor === null ? null : hexOf(primaryColor), fontFamily }),
    [brightness, primaryColor, fontFamily],
  );
}

export function AppThemeScope({ choices, children }: { choices: ThemeChoices; children: ReactNode }) {
  const theme = useAppTheme(choices);
  return (
    <CacheProvider value={styles}>
      <ThemeProvider theme={useFaded(theme)}>
        <CssBaseline />
        {children}
      </ThemeProvider>
    </CacheProvider>
  );
}

/**
 * Light turns into dark as one soft change of the whole window. Colours change at once: they follow a drag in the
 * palette, which a fade would hold up.
 */
function useFaded(theme: Theme): Theme {
  const [shown, setShown] = useState(theme);
  useEffect(() => {
    if (theme === shown) return;
    if (theme.palette.mode !== shown.palette.mode && 'startViewTransition' in document) {
      const change = document.startViewTransition(() => flushSync(() => setShown(theme)));
      // A window that can't be seen changes at once.
      change.ready.catch(() => {});
    } else {
      startTransition(() => setShown(theme));
    }
  }, [theme, shown]);
  return shown;
}
