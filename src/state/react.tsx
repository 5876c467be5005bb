import { createContext, type ReactNode, useCallback, useContext, useRef, useSyncExternalStore } from 'react';
import type { Container } from './container';
import { contentEquals } from './content-equals';
import type { Provider } from './provider';

const ContainerContext = createContext<Container | null>(null);

export function ContainerScope({ container, children }: { container: Container; children: ReactNode }) {
  return <ContainerContext value={container}>{children}</ContainerContext>;
}

/** For actions: `container.read(playlistListProvider.notifier).delete(id)`. */
export function useContainer(): Container {
  const container = useContext(ContainerContext);
  if (!container) throw new Error('No ContainerScope around this view');
  return container;
}

/** Draws the view again when the value, or what `select` takes from it, has changed in content. */
export function useWatch<T>(provider: Provider<T>): T;
export function useWatch<T, R>(provider: Provider<T>, select: (value: T) => R): R;
export function useWatch<T, R>(provider: Provider<T>, select?: (value: T) => R): T | R {
  const container = useContainer();
  const selected = useRef<{ readonly value: R } | undefined>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a provider is told by its id
  const subscribe = useCallback(
    (onChange: () => void) =>
      container.subscribe(provider, () => {
        if (isViewReading) queueMicrotask(onChange);
        else onChange();
      }),
    [container, provider.id],
  );
  return useSyncExternalStore(subscribe, () => {
    const value = readForView(container, provider);
    if (!select) return value;
    const next = select(value);
    // The same object for equal content, or React would draw without end.
    if (!selected.current || !contentEquals(selected.current.value, next)) selected.current = { value: next };
    return selected.current.value;
  });
}

/** A view that has not subscribed by then was thrown away. On a busy machine it can take seconds. */
const SUBSCRIBES_WITHIN_MS = 20_000;

/** A read may bring the value up to date. Other views hear of that later, for React draws one at a time. */
let isViewReading = false;

/** React draws first and subscribes later: until then nobody listens, and an auto-disposing provider would go. */
export function readForView<T>(container: Container, provider: Provider<T>): T {
  const giveUp = container.keepUntilHeard(provider);
  if (giveUp) setTimeout(giveUp, SUBSCRIBES_WITHIN_MS);
  const wasReading = isViewReading;
  isViewReading = true;
  try {
    return container.read(provider);
  } finally {
    isViewReading = wasReading;
  }
}
