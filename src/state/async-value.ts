/** What an asynchronous provider knows. While it loads again it keeps what it knew before. */
export type AsyncValue<T> =
  { readonly status: 'loading'; readonly previous?: AsyncData<T> | AsyncError } | AsyncData<T> | AsyncError;

export interface AsyncData<T> {
  readonly status: 'data';
  readonly value: T;
}

export interface AsyncError {
  readonly status: 'error';
  readonly error: unknown;
}

/** The data or the failure, also while it is loaded again; undefined before the first. */
export function knownOf<T>(value: AsyncValue<T>): AsyncData<T> | AsyncError | undefined {
  return value.status === 'loading' ? value.previous : value;
}

/** The data, also while it is loaded again; undefined while there is none. */
export function dataOf<T>(value: AsyncValue<T>): T | undefined {
  const known = knownOf(value);
  return known?.status === 'data' ? known.value : undefined;
}
