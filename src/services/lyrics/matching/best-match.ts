import type { LyricsResult } from '../lyrics-result';

const LONGEST_DIFFERENCE_SECONDS = 20;
const LEAST_SCORE = 0.6;

/** What lyrics are looked for by. */
export interface WantedSong {
  readonly trackName: string;
  /** Empty when it is not known. */
  readonly artistName: string;
  /** That of the video; 0 when it is not known. */
  readonly durationSeconds: number;
}

/** Of one source's results, the one that is the song. One that alone is about as long needs no score. */
export function selectBestMatch(results: readonly LyricsResult[], song: WantedSong): LyricsResult | null {
  const fitting = results.filter((result) => fitsInLength(result, song));
  if (fitting.length < 2) return fitting[0] ?? null;
  const [best] = fitting
    .map((result) => ({ result, score: calculateScore(result, song) }))
    .sort((a, b) => b.score - a.score);
  return best && best.score >= LEAST_SCORE ? best.result : null;
}

/** NetEase and QQ Music leave out the length of some songs. LRCLIB's records are told apart by it. */
function fitsInLength({ duration, source }: LyricsResult, { durationSeconds }: WantedSong): boolean {
  return (duration === 0 && source !== 'lrclib') || Math.abs(duration - durationSeconds) <= LONGEST_DIFFERENCE_SECONDS;
}

/** 0 to 1. */
function calculateScore(result: LyricsResult, song: WantedSong): number {
  const title = stringSimilarity(song.trackName, result.trackName);
  const artist = song.artistName === '' ? 0.5 : stringSimilarity(song.artistName, result.artistName);
  const duration = durationSimilarity(Math.abs(result.duration - song.durationSeconds));
  const synced = result.syncedLyrics ? 1 : 0;
  return 0.4 * title + 0.3 * artist + 0.2 * duration + 0.1 * synced;
}

function durationSimilarity(differenceSeconds: number): number {
  if (differenceSeconds <= 3) return 1;
  if (differenceSeconds <= 10) return 0.8;
  return differenceSeconds <= LONGEST_DIFFERENCE_SECONDS ? 0.5 : 0;
}

function stringSimilarity(first: string, second: string): number {
  const [a, b] = [first.toLowerCase(), second.toLowerCase()];
  return a === b ? 1 : 1 - levenshteinDistance(a, b) / Math.max(a.length, b.length);
}

function levenshteinDistance(a: string, b: string): number {
  let above = Array.from({ length: b.length + 1 }, (_, column) => column);
  for (let row = 0; row < a.length; row += 1) {
    const current = [row + 1];
    for (let column = 0; column < b.length; column += 1) {
      const substitution = (above[column] ?? 0) + (a[row] === b[column] ? 0 : 1);
      current.push(Math.min(substitution, (above[column + 1] ?? 0) + 1, (current[column] ?? 0) + 1));
    }
    above = current;
  }
  return above[b.length] ?? 0;
}
