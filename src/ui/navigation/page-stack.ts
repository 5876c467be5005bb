/** A page that was opened. */
export interface PageEntry {
  /** The browser's name for its place in the history. */
  readonly key: string;
  readonly path: string;
  /** Back leads to the page from which it was opened, also after a reload. */
  readonly isOpenedAbove: boolean;
}

/**
 * "open" puts a page above the present one, which stays as it is below. "begin" leaves all pages behind, as a
 * destination of the navigation does. "return" goes through the history, either way.
 */
export type Step = 'open' | 'begin' | 'return';

/** The pages on top of each other after a step, the visible one last. */
export function pagesAfter(pages: readonly PageEntry[], entry: PageEntry, step: Step): readonly PageEntry[] {
  const known = pages.findIndex(({ key }) => key === entry.key);
  if (known >= 0) return known === pages.length - 1 ? pages : pages.slice(0, known + 1);
  return step === 'open' ? [...pages, entry] : [entry];
}
