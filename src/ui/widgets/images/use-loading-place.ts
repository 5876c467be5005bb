import { useEffect, useState } from 'react';

/**
 * The browser opens six connections to the host. Slow pictures must leave some of them to the sound, so only a few
 * load at once; the others wait in the order in which they came into view.
 */
const PLACES = 4;
/** A service that doesn't answer must not keep the pictures of the others waiting. */
const PLACES_OF_ONE_SERVICE = 3;

interface Visitor {
  readonly service: string;
  enter(): void;
}

const loading = new Set<Visitor>();
const waiting = new Set<Visitor>();
const loadedBefore = new Set<string>();

/** Whether the picture may load now. Tell when it has with `isDone`, and give no address while it has failed. */
export function useLoadingPlace(address: string | undefined, service: string, isDone: boolean): boolean {
  const [place, setPlace] = useState<Visitor | null>(null);
  const needsPlace = address !== undefined && !isDone && !loadedBefore.has(address);
  useEffect(() => {
    if (!needsPlace) return;
    const visitor: Visitor = { service, enter: () => setPlace(visitor) };
    waiting.add(visitor);
    fillPlaces();
    return () => {
      waiting.delete(visitor);
      loading.delete(visitor);
      fillPlaces();
    };
  }, [needsPlace, service]);
  useEffect(() => {
    if (address && isDone) loadedBefore.add(address);
  }, [address, isDone]);
  return !needsPlace || (place !== null && loading.has(place));
}

function fillPlaces(): void {
  for (const visitor of waiting) {
    if (loading.size >= PLACES) return;
    const ofItsService = [...loading].filter(({ service }) => service === visitor.service);
    if (ofItsService.length >= PLACES_OF_ONE_SERVICE) continue;
    waiting.delete(visitor);
    loading.add(visitor);
    visitor.enter();
  }
}
