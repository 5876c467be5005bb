import { createContext, useContext, useEffect, useEffectEvent } from 'react';

interface HistoryEntry {
  /** The router's name for the page. */
  readonly key?: string;
  readonly overlays?: number;
}

interface Overlay {
  readonly page: string | undefined;
  readonly close: () => void;
}

/**
 * Back closes what is on top: a dialog, a sheet, a menu. Each open one has an entry of its own in the browser's
 * history, behind that of its page. When one is closed by other means its entry stays, for going back takes time in
 * which the next page may open; it is reused, replaced, or passed over by the next Back.
 */
const open: Overlay[] = [];

/** The entry that was shown last, for the browser does not tell which one it leaves. */
let shown = presentEntry();
let isGoingBack = false;

function presentEntry(): { page: string | undefined; overlays: number } {
  const { key: page, overlays = 0 } = (history.state as HistoryEntry | null) ?? {};
  return { page, overlays };
}

function openOn(page: string | undefined): readonly Overlay[] {
  return open.filter((overlay) => overlay.page === page);
}

/** True when the top entry of the history belongs to an overlay that is closed: the next page takes its place. */
export function isOnClosedOverlay(): boolean {
  const { page, overlays } = presentEntry();
  return overlays > openOn(page).length;
}

/** To be called at once when a page was opened: the next Back may come before it is drawn. */
export function notePage(): void {
  shown = presentEntry();
  isGoingBack = false;
}

/** One step, however often it is asked for before the browser has taken it. */
export function goBack(): void {
  if (isGoingBack) return;
  isGoingBack = true;
  history.back();
}

window.addEventListener('popstate', () => {
  const left = shown;
  notePage();
  const here = openOn(shown.page);
  if (here.length > shown.overlays) here.at(-1)?.close();
  else if (left.page === shown.page && left.overlays > Math.max(here.length, shown.overlays)) goBack();
});

/** False in the lyrics window, whose overlays are nothing to the main window's Back. */
export const HasHistory = createContext(true);

/** Has Back close an overlay while it is open. */
export function useBackCloses(isOpen: boolean, close: () => void): void {
  const closeNow = useEffectEvent(close);
  const hasHistory = useContext(HasHistory);
  useEffect(() => {
    if (!isOpen || !hasHistory) return;
    const { page, overlays } = presentEntry();
    const own = { page, close: () => closeNow() };
    open.push(own);
    const count = openOn(page).length;
    if (overlays < count) history.pushState({ ...(history.state as HistoryEntry | null), overlays: count }, '');
    shown = presentEntry();
    return () => {
      open.splice(open.indexOf(own), 1);
    };
  }, [isOpen, hasHistory]);
}

const escapes: Overlay[] = [];

window.addEventListener('keydown', ({ key, defaultPrevented, isComposing }) => {
  if (key !== 'Escape' || defaultPrevented || isComposing) return;
  // A page that was left is still there while it slides away.
  escapes.findLast(({ page }) => page === presentEntry().page)?.close();
});

/** For what is no dialog: Escape leaves the view that came last. Menus and dialogs keep the key for themselves. */
export function useEscapeLeaves(leave: () => void): void {
  const leaveNow = useEffectEvent(leave);
  useEffect(() => {
    const own = { page: presentEntry().page, close: () => leaveNow() };
    escapes.push(own);
    return () => {
      escapes.splice(escapes.indexOf(own), 1);
    };
  }, []);
}
