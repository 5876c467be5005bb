export interface ImageRequest {
  /** Addresses of one picture at several sizes: the first one that gives a picture counts. */
  readonly urls: readonly string[];
  readonly headers?: Readonly<Record<string, string>>;
}

/** Pictures of the internet. The host fetches each once, keeps it on the disk and fetches it anew after a week. */
export interface Images {
  /**
   * Addresses that an image element of the page can load, in the order of the requests. A picture keeps its
   * address until the host ends or the cache is cleared.
   */
  addresses(requests: readonly ImageRequest[]): Promise<string[]>;
  /** While a player waits for sound, few pictures are fetched at once. It waits no longer than its page lives. */
  setPlayerWaits(waits: boolean): Promise<void>;
  /** What was not shown for the longest time goes until the rest fits. */
  setMaxCacheSizeMB(megabytes: number): Promise<void>;
  getCacheSizeBytes(): Promise<number>;
  clearCache(): Promise<void>;
}
