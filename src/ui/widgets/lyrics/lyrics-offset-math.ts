export const LyricsOffsetMath = {
  /** For example "0.0s", "+0.5s" or "-1.5s". */
  format(offsetMs: number): string {
    return `${offsetMs > 0 ? '+' : ''}${(offsetMs / 1000).toFixed(1)}s`;
  },
};
