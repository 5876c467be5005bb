import type { License } from './licenses';

/** The host's answer at this path has the browser drop what it has kept of QOR. */
export const CLEAR_CACHE_PATH = '/clear-cache';

/** The global function of the page that the host calls for the lyrics window. It answers whether that is open. */
export const OPEN_LYRICS_WINDOW = 'openLyricsWindow';

/** What the page itself knows of its surroundings. */
export interface Page {
  /** BCP 47 tags, the preferred one first. */
  languages(): readonly string[];
  onLanguagesChange(callback: () => void): () => void;
  /** False while the window is minimised or hidden behind a tab. */
  isVisible(): boolean;
  onVisibilityChange(callback: () => void): () => void;
  /** Drops the browser's own copies of pictures. */
  clearBrowserCache(): Promise<void>;
  packageLicenses(): Promise<readonly License[]>;
}
