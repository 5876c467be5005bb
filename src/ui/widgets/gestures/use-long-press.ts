import { type KeyboardEvent, type MouseEvent, type PointerEvent, useEffect, useMemo } from 'react';

const HOLD_MS = 500;
/** A finger never rests quite still. */
const MAXIMUM_MOVE = 10;
const CLICK_FOLLOWS_WITHIN_MS = 100;

export interface LongPressActions {
  /** Held for half a second: by finger, by mouse, or with the space bar. */
  readonly onLongPress?: (() => void) | undefined;
  /** A click of the other mouse button, or the keyboard's menu key. */
  readonly onContextMenu?: ((event: MouseEvent) => void) | undefined;
}

/**
 * Handlers for an element that answers clicks too: a long press is not followed by a click, and the context menu
 * event that browsers send for a long press by finger is left out.
 */
export function useLongPress({ onLongPress, onContextMenu }: LongPressActions) {
  const press = useMemo(() => new Press(), []);
  useEffect(() => () => press.end(), [press]);
  return {
    onPointerDown(event: PointerEvent) {
      press.isByHand = event.pointerType !== 'mouse';
      if (event.isPrimary && event.button === 0) press.begin(event, onLongPress);
    },
    onPointerMove: (event: PointerEvent) => press.move(event),
    onPointerUp: () => press.end(),
    onPointerCancel: () => press.end(),
    onKeyDown(event: KeyboardEvent) {
      press.isByHand = false;
      if (event.key === ' ' && !event.repeat) press.begin({ clientX: 0, clientY: 0 }, onLongPress);
    },
    onKeyUp: () => press.end(),
    onContextMenu(event: MouseEvent) {
      if (press.isByHand) event.preventDefault();
      else onContextMenu?.(event);
    },
  };
}

interface Place {
  readonly clientX: number;
  readonly clientY: number;
}

class Press {
  /** By a finger or a pen, which have no second button. */
  isByHand = false;
  #start: Place = { clientX: 0, clientY: 0 };
  #timer: ReturnType<typeof setTimeout> | undefined;

  begin(place: Place, onLong: (() => void) | undefined): void {
    this.end();
    this.#start = place;
    if (!onLong) return;
    this.#timer = setTimeout(() => {
      ignoreRelease();
      onLong();
    }, HOLD_MS);
  }

  move({ clientX, clientY }: Place): void {
    if (Math.hypot(clientX - this.#start.clientX, clientY - this.#start.clientY) > MAXIMUM_MOVE) this.end();
  }

  end(): void {
    clearTimeout(this.#timer);
  }
}

/** The release is no click: neither on what was pressed, nor on the sheet that lies there by now. */
function ignoreRelease(): void {
  const abort = new AbortController();
  const options = { capture: true, signal: abort.signal };
  const ignore = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    // The next one is meant.
    if (event.type === 'click') abort.abort();
  };
  const end = () => setTimeout(() => abort.abort(), CLICK_FOLLOWS_WITHIN_MS);
  window.addEventListener('click', ignore, options);
  window.addEventListener('keyup', ignore, options);
  window.addEventListener('pointerdown', () => abort.abort(), options);
  for (const release of ['pointerup', 'pointercancel', 'keyup']) window.addEventListener(release, end, options);
}
