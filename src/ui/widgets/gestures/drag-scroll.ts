import type { PointerEvent } from 'react';

/** A click may slip by a pixel. */
const BEGINS_AT = 2;

/** For strips that scroll sideways: `<Box {...dragScroll}>` lets the mouse draw them, as a finger can anyway. */
export const dragScroll = {
  onPointerMove({ buttons, currentTarget, movementX, pointerId, pointerType }: PointerEvent<HTMLElement>) {
    if (pointerType !== 'mouse' || buttons !== 1) return;
    if (!currentTarget.hasPointerCapture(pointerId)) {
      if (Math.abs(movementX) < BEGINS_AT || currentTarget.scrollWidth <= currentTarget.clientWidth) return;
      // What lies under the mouse is not clicked at the end.
      currentTarget.setPointerCapture(pointerId);
    }
    currentTarget.scrollLeft -= movementX;
  },
} as const;
