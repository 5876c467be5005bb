import { useEffect, useState } from 'react';

/**
 * The browser opens six connections to the host. Pictures of a slow service must leave some of them to the sound,
 * so only a few load at once; the others wait in the order in which they came into view.
 */
let freePlaces = 3;
const waiting = new Set<() => void>();
const loadedBefore = new Set<string>();

/** Whether the picture may load now. Tell when it has, or has failed, with `isDone`. */
export function useLoadingPlace(address: string | undefined, isDone: boolean): boolean {
  const [hasPlace, setHasPlace] = useState(false);
  const needsPlace = address !== undefined && !isDone && !loadedBefore.has(address);
  useEffect(() => {
    if (!needsPlace) return;
    let isEntered = false;
    const enter = () => {
      isEntered = true;
      freePlaces -= 1;
      setHasPlace(true);
    };
    if (freePlaces > 0) enter();
    else waiting.add(enter);
    return () => {
      waiting.delete(enter);
      if (isEntered) leave();
    };
  }, [needsPlace]);
  useEffect(() => {
    if (address && isDone) loadedBefore.add(address);
  }, [address, isDone]);
  return !needsPlace || hasPlace;
}

function leave(): void {
  freePlaces += 1;
  const [next] = waiting;
  if (!next) return;
  waiting.delete(next);
  next();
}
