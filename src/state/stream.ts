export type Unsubscribe = () => void;

/** Values over time. Listeners are called in the order in which they came. */
export interface Stream<T> {
  listen(onValue: (value: T) => void, onError?: (error: unknown) => void): Unsubscribe;
}

interface StreamListener<T> {
  readonly onValue: (value: T) => void;
  readonly onError: ((error: unknown) => void) | undefined;
}

/** Tells its listeners what happens from now on; who comes later has missed it. */
export class EventStream<T> implements Stream<T> {
  #listeners: readonly StreamListener<T>[] = [];

  get hasListeners(): boolean {
    return this.#listeners.length > 0;
  }

  listen(onValue: (value: T) => void, onError?: (error: unknown) => void): Unsubscribe {
    const listener = { onValue, onError };
    this.#listeners = [...this.#listeners, listener];
    return () => {
      this.#listeners = this.#listeners.filter((other) => other !== listener);
    };
  }

  emit(value: T): void {
    for (const listener of this.#listeners) listener.onValue(value);
  }

  emitError(error: unknown): void {
    for (const listener of this.#listeners) listener.onError?.(error);
  }

  close(): void {
    this.#listeners = [];
  }
}

/** Replays its latest value to every new listener. */
export class ValueStream<T> implements Stream<T> {
  readonly #events = new EventStream<T>();
  #value: T;

  constructor(initial: T) {
    this.#value = initial;
  }

  get value(): T {
    return this.#value;
  }

  listen(onValue: (value: T) => void): Unsubscribe {
    const unsubscribe = this.#events.listen(onValue);
    onValue(this.#value);
    return unsubscribe;
  }

  emit(value: T): void {
    this.#value = value;
    this.#events.emit(value);
  }

  close(): void {
    this.#events.close();
  }
}
