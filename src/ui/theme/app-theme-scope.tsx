import createCache from '@emotion/cache';
import { CacheProvider } from '@emotion/react';
import { CssBaseline, ThemeProvider, useMediaQuery } from '@mui/material';
import { type ReactNode, useMemo } from 'react';
import type { ThemeChoices } from '../../providers/settings/theme';
import { createAppTheme } from './app-theme';

/** The page's security policy takes styles only under this number, which the host writes into the page. */
const nonce = document.querySelector<HTMLMetaElement>('meta[name="style-nonce"]')?.content;
const styles = createCache({ key: 'qor', ...(nonce ? { nonce } : {}) });

export function AppThemeScope({ choices, children }: { choices: ThemeChoices; children: ReactNode }) {
  const { themeMode, primaryColor, fontFamily } = choices;
  const prefersDark = useMediaQuery('(prefers-color-scheme: dark)', { noSsr: true });
  const brightness = themeMode === 'system' ? (prefersDark ? 'dark' : 'light') : themeMode;
  const theme = useMemo(
    () => createAppTheme({ brightness, primaryColor: primaryColor === null ? null : hexOf(primaryColor), fontFamily }),
    [brightness, primaryColor, fontFamily],
  );
  return (
    <CacheProvider value={styles}>
      <ThemeProvider theme={theme}>
        <CssBaseline />
        {children}
      </ThemeProvider>
    </CacheProvider>
  );
}

function hexOf(argb: number): string {
  return `#${(argb & 0xffffff).toString(16).padStart(6, '0')}`;
}
