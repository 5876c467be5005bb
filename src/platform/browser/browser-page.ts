import type { Page } from '../page';

export const browserPage: Page = {
  languages: () => navigator.languages,
  onLanguagesChange: (callback) => listen(window, 'languagechange', callback),
  isVisible: () => document.visibilityState === 'visible',
  onVisibilityChange: (callback) => listen(document, 'visibilitychange', callback),
};

function listen(target: EventTarget, event: string, callback: () => void): () => void {
  target.addEventListener(event, callback);
  return () => target.removeEventListener(event, callback);
}
