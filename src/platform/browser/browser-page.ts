import { LICENSES_FILE } from '../licenses';
import { CLEAR_CACHE_PATH, type Page } from '../page';

export const browserPage: Page = {
  languages: () => navigator.languages,
  onLanguagesChange: (callback) => listen(window, 'languagechange', callback),
  isVisible: () => document.visibilityState === 'visible',
  onVisibilityChange: (callback) => listen(document, 'visibilitychange', callback),
  async clearBrowserCache() {
    await askHost(CLEAR_CACHE_PATH);
  },
  packageLicenses: async () => (await askHost(`/${LICENSES_FILE}`)).json(),
};

async function askHost(path: string): Promise<Response> {
  const response = await fetch(path);
  if (!response.ok) throw new Error(`The host responded with status ${response.status} for ${path}`);
  return response;
}

function listen(target: EventTarget, event: string, callback: () => void): () => void {
  target.addEventListener(event, callback);
  return () => target.removeEventListener(event, callback);
}
