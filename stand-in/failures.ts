/** What befalls a file on its way. */
export interface FileFaults {
  /** The connection breaks. */
  readonly cutAfterBytes?: number;
  /** The connection stays open in silence. */
  readonly stallAfterBytes?: number;
  readonly bytesPerSecond?: number;
  /** Told in place of the true one; null for none. */
  readonly contentLength?: number | null;
}

/** What happens to a request before, or in place of, its answer. With a delay alone it is answered as ever, but late. */
export interface Failure extends FileFaults {
  readonly status?: number;
  /** With a status. A Location makes a redirect, also to another file than was begun; a list is sent line by line. */
  readonly headers?: Readonly<Record<string, string | readonly string[]>>;
  readonly ignoresRange?: boolean;
  /** An error number of Bilibili or NetEase, such as -412 or 301. They send it with the status 200. */
  readonly code?: number;
  /** For refusals of any other form, such as YouTube's. */
  readonly body?: string | object;
  readonly delayMs?: number;
  /** Holds the request back for as long as a test needs. */
  readonly heldUntil?: Promise<unknown>;
  /** How many more requests it happens to; all when absent. */
  times?: number;
}

/**
 * By what they happen to: "/path", "host" or "host/path", with the wildcards of a `Route`. The first that fits holds.
 * A number is an HTTP status.
 */
export type Failures = Record<string, number | Failure>;
