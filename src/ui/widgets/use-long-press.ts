import { type KeyboardEvent, type MouseEvent, type PointerEvent, useEffect, useMemo } from 'react';

const HOLD_MS = 500;
/** A finger never rests quite still. */
const MAXIMUM_MOVE = 10;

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
      press.isByTouch = event.pointerType !== 'mouse';
      if (event.isPrimary && event.button === 0) press.begin(event, onLongPress);
    },
    onPointerMove: (event: PointerEvent) => press.move(event),
    onPointerUp: () => press.end(),
    onPointerCancel: () => press.end(),
    onClickCapture(event: MouseEvent) {
      if (!press.wasLong) return;
      press.wasLong = false;
      event.preventDefault();
      event.stopPropagation();
    },
    onKeyDown(event: KeyboardEvent) {
      press.isByTouch = false;
      if (event.key === ' ' && !event.repeat) press.begin({ clientX: 0, clientY: 0 }, onLongPress);
    },
    onKeyUp(event: KeyboardEvent) {
      if (event.key !== ' ') return;
      press.end();
      if (press.wasLong) event.preventDefault();
      press.wasLong = false;
    },
    onContextMenu(event: MouseEvent) {
      if (press.isByTouch) event.preventDefault();
      else onContextMenu?.(event);
    },
  };
}

interface Place {
  readonly clientX: number;
  readonly clientY: number;
}

class Press {
  isByTouch = false;
  /** Until the click that follows it. */
  wasLong = false;
  #start: Place = { clientX: 0, clientY: 0 };
  #timer: ReturnType<typeof setTimeout> | undefined;

  begin(place: Place, onLong: (() => void) | undefined): void {
    this.end();
    this.wasLong = false;
    this.#start = place;
    if (!onLong) return;
    this.#timer = setTimeout(() => {
      this.wasLong = true;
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
