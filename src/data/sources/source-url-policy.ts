export const SourceUrlPolicy = {
  /** Of any text that holds an address of a favourites folder. */
  parseBilibiliFavoritesId(text: string): string | null {
    return /fid=(\d+)/.exec(text)?.[1] ?? /ml(\d+)/.exec(text)?.[1] ?? null;
  },
} as const;
