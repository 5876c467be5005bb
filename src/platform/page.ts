/** What the page itself knows of its surroundings. */
export interface Page {
  /** BCP 47 tags, the preferred one first. */
  languages(): readonly string[];
  onLanguagesChange(callback: () => void): () => void;
  /** False while the window is minimised or hidden behind a tab. */
  isVisible(): boolean;
  onVisibilityChange(callback: () => void): () => void;
}
