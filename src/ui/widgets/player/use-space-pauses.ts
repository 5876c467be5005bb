import { useEffect, useEffectEvent } from 'react';

const FIELDS = 'input:not([type=range]), textarea, select, [contenteditable]';
const PRESSED_BY_SPACE = ':is(button, [role]):not([role=slider])';

/**
 * The space bar pauses what plays and lets it go on, wherever no field has the focus. A button that was reached by
 * keyboard keeps its space bar; one that was only clicked, and has the focus since, does not.
 */
export function useSpacePauses(togglePlayPause: () => void): void {
  const toggle = useEffectEvent(togglePlayPause);
  useEffect(() => {
    let reachedByKeyboard: EventTarget | null = null;
    // Later, as soon as any key is pressed, browsers show the focus of clicked elements too.
    const onFocus = ({ target }: FocusEvent) => {
      reachedByKeyboard =
        target instanceof Element && target.matches(`${PRESSED_BY_SPACE}:focus-visible`) ? target : null;
    };
    const onKey = (event: KeyboardEvent) => {
      const { key, target, repeat, defaultPrevented, ctrlKey, altKey, metaKey, shiftKey } = event;
      if (key !== ' ' || defaultPrevented || ctrlKey || altKey || metaKey || shiftKey) return;
      if (target === reachedByKeyboard || (target instanceof Element && target.closest(FIELDS))) return;
      event.preventDefault();
      if (!repeat) toggle();
    };
    window.addEventListener('focusin', onFocus);
    window.addEventListener('keydown', onKey);
    return () => {
      window.removeEventListener('focusin', onFocus);
      window.removeEventListener('keydown', onKey);
    };
  }, []);
}
