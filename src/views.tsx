import { createRoot } from 'react-dom/client';
import { App } from './app';
import { databaseProvider } from './data/database/database-provider';
import { audioControllerProvider } from './providers/audio/audio-controller';
import { isHomeLayoutKnownProvider } from './providers/home/home-layout';
import { showRadioPlaybackUiProvider } from './providers/radio/radio-playback-ui';
import type { ThemeChoices } from './providers/settings/theme';
import type { Container } from './state/container';
import { ContainerScope, readForView } from './state/react';
import { loadPagesAhead, routeFor } from './ui/navigation/routes';
import { type Absence, AbsentView } from './ui/start-view';
import { AppThemeScope } from './ui/theme/app-theme-scope';

/** What fills the window. */
export class Views {
  readonly #root = createRoot(document.getElementById('root') as HTMLElement, {
    // The error boundaries log what they catch; React would print it with the secrets that an error may quote.
    onCaughtError: () => {},
  });

  /** With the code of the page that is shown first. */
  static async forPath(path: string): Promise<Views> {
    await routeFor(path)?.code.load();
    return new Views();
  }

  showApp(container: Container): void {
    if (window.location.pathname === '/') askForHomeLayout(container);
    this.#root.render(
      <ContainerScope container={container}>
        <App />
      </ContainerScope>,
    );
  }

  /** The music, or the station in its place. */
  async pause(container: Container): Promise<void> {
    if (!container.exists(audioControllerProvider.notifier)) return;
    if (!container.read(showRadioPlaybackUiProvider)) return container.read(audioControllerProvider.notifier).pause();
    const { radioControllerProvider } = await import('./providers/radio/radio-controller');
    return container.read(radioControllerProvider.notifier).pause();
  }

  showAbsence(reason: Absence, theme: ThemeChoices, onUseHere: () => void): void {
    this.#root.render(
      <AppThemeScope choices={theme}>
        <AbsentView reason={reason} onUseHere={onUseHere} />
      </AppThemeScope>,
    );
  }

  loadAhead(): void {
    void loadPagesAhead();
  }
}

/** So that the library answers while the frame is drawn, not afterwards. */
function askForHomeLayout(container: Container): void {
  if (container.read(databaseProvider).status === 'data') readForView(container, isHomeLayoutKnownProvider);
}
