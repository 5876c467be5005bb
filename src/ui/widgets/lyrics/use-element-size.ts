import { type RefObject, useLayoutEffect, useState } from 'react';

/** Without scroll bars. Known before the element is first seen. */
export function useElementSize(ref: RefObject<HTMLElement | null>): { width: number; height: number } {
  const [width, setWidth] = useState(0);
  const [height, setHeight] = useState(0);
  useLayoutEffect(() => {
    const element = ref.current;
    // The main window's observers rest while it is minimised.
    const view = element?.ownerDocument.defaultView;
    if (!element || !view) return;
    const measure = () => {
      setWidth(element.clientWidth);
      setHeight(element.clientHeight);
    };
    measure();
    const observer = new view.ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [ref]);
  return { width, height };
}
