import { useCallback, useSyncExternalStore } from 'react';
import { streamTestProvider } from '../../../../../providers/developer/stream-test';
import { useWatch } from '../../../../../state/react';
import type { ValueStream } from '../../../../../state/stream';

export function useStreamTest() {
  const test = useWatch(streamTestProvider);
  return { test, ...useLatest(test.states) };
}

export function useLatest<T>(stream: ValueStream<T>): T {
  const subscribe = useCallback((onChange: () => void) => stream.listen(onChange), [stream]);
  return useSyncExternalStore(subscribe, () => stream.value);
}
