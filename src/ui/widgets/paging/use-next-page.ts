import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';

/** How far from the end of the list the next page is asked for. */
const NEAR_END_PX = 200;

/** What lies beyond the last row of a list that comes in pages. */
export interface Paging {
  readonly hasMore: boolean;
  readonly isLoading: boolean;
  /** The next page did not come. */
  readonly hasFailed: boolean;
}

/**
 * When the next page is asked for: when scrolling comes to rest near the end, and while the list is too short for its
 * window. One that failed waits for the next scroll. Answers props for a `Virtuoso`; where another element does the
 * scrolling, `scrollerRef` is that one's `ref`.
 */
export function useNextPage({ hasMore, isLoading, hasFailed }: Paging, loadMore: () => void) {
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const [listHeight, setListHeight] = useState(0);
  const scrolling = useRef({ isMoving: false, restedAt: 0 });
  const canLoad = hasMore && !isLoading;

  const loadNearEnd = () => {
    if (canLoad && scroller && isNearEnd(scroller)) loadMore();
  };
  const fillWindow = useEffectEvent(() => {
    if (!scrolling.current.isMoving) loadNearEnd();
  });
  useEffect(() => {
    // A list that has not been measured yet seems to end at once.
    if (!scroller || listHeight === 0 || !canLoad || hasFailed) return;
    const observer = new ResizeObserver(() => fillWindow());
    observer.observe(scroller);
    return () => observer.disconnect();
  }, [scroller, listHeight, canLoad, hasFailed]);

  return {
    scrollerRef: useCallback((element: HTMLElement | Window | null) => {
      setScroller(element instanceof HTMLElement ? element : null);
    }, []),
    totalListHeightChanged: setListHeight,
    /** The list repeats at each render what it last told. */
    isScrolling(isMoving: boolean): void {
      const { isMoving: wasMoving, restedAt } = scrolling.current;
      scrolling.current.isMoving = isMoving;
      if (isMoving || !wasMoving || !scroller) return;
      scrolling.current.restedAt = scroller.scrollTop;
      // A list also moves up by itself, when its end loses a message.
      if (!hasFailed || scroller.scrollTop >= restedAt) loadNearEnd();
    },
  };
}

/** A hidden list is nowhere. */
function isNearEnd({ scrollHeight, scrollTop, clientHeight }: HTMLElement): boolean {
  return clientHeight > 0 && scrollHeight - scrollTop - clientHeight <= NEAR_END_PX;
}
