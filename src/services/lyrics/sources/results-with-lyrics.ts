import type { Logger } from '../../../core/logging/logger';
import type { LyricsResult } from '../lyrics-result';

/**
 * Asks for the lyrics of one song after the other. A song whose request fails does not cost the others, and counts only
 * where no other has any.
 */
export async function resultsWithLyrics<Song extends { readonly id: string | number }>(
  songs: readonly Song[],
  resultFor: (song: Song) => Promise<LyricsResult | null>,
  log: Logger,
): Promise<LyricsResult[]> {
  const results: LyricsResult[] = [];
  const failures: unknown[] = [];
  for (const song of songs) {
    try {
      const result = await resultFor(song);
      if (result) results.push(result);
    } catch (error) {
      log.warning(`Failed to get lyrics for song ${song.id}: ${error}`);
      failures.push(error);
    }
  }
  if (results.length === 0 && failures.length > 0) throw failures[0];
  return results;
}
