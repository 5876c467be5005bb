export type MediaSource =
  { readonly url: string; readonly headers?: Readonly<Record<string, string>> } | { readonly path: string };

export interface MediaAddress {
  /** Names the entry for `failure` and `release`. */
  readonly key: string;
  /** An address that an audio element or an image of the page can load. */
  readonly url: string;
}

export interface MediaFailure {
  /** What the element can't tell: "response code: 404", "timeout", "socket closed" … */
  readonly message: string;
  readonly status?: number;
}

/**
 * Lets the page load media that need headers, or files. The host fetches or reads them and passes ranges,
 * status and errors on. Live FLV streams arrive as ADTS, which an audio element understands.
 */
export interface Media {
  register(sources: readonly MediaSource[]): Promise<MediaAddress[]>;
  /** Why the last request of the entry failed, or null. */
  failure(key: string): Promise<MediaFailure | null>;
  release(keys: readonly string[]): Promise<void>;
}
