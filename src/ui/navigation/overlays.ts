import { useEffect, useEffectEvent } from 'react';

/**
 * Back closes what is on top: a dialog, a sheet, a menu. Each open one has an entry of its own in the browser's
 * history. When one is closed by other means its entry stays, for going back takes time in which the next page may
 * open; it is reused, replaced, or passed over by the next Back.
 */
const open: (() => void)[] = [];

interface HistoryState {
  readonly overlays?: number;
}

function overlaysInHistory(): number {
  return (history.state as HistoryState | null)?.overlays ?? 0;
}

/** True when the top entry of the history belongs to an overlay that is closed: the next page takes its place. */
export function isOnClosedOverlay(): boolean {
  return overlaysInHistory() > open.length;
}

let lastKnown = 0;

window.addEventListener('popstate', () => {
  const left = lastKnown;
  lastKnown = overlaysInHistory();
  if (open.length > lastKnown) open.at(-1)?.();
  else if (left > open.length && left > lastKnown) history.back();
});

/** Has Back close an overlay while it is open. */
export function useBackCloses(isOpen: boolean, close: () => void): void {
  const closeNow = useEffectEvent(close);
  useEffect(() => {
    if (!isOpen) return;
    const own = () => closeNow();
    open.push(own);
    if (overlaysInHistory() < open.length) {
      history.pushState({ ...(history.state as HistoryState | null), overlays: open.length }, '');
    }
    lastKnown = overlaysInHistory();
    return () => {
      open.splice(open.indexOf(own), 1);
    };
  }, [isOpen]);
}

const escapes: (() => void)[] = [];

window.addEventListener('keydown', ({ key, defaultPrevented, isComposing }) => {
  if (key === 'Escape' && !defaultPrevented && !isComposing) escapes.at(-1)?.();
});

/** For what is no dialog: Escape leaves the view that came last. Menus and dialogs keep the key for themselves. */
export function useEscapeLeaves(leave: () => void): void {
  const leaveNow = useEffectEvent(leave);
  useEffect(() => {
    const own = () => leaveNow();
    escapes.push(own);
    return () => {
      escapes.splice(escapes.indexOf(own), 1);
    };
  }, []);
}
