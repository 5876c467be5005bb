import { sify } from 'chinese-conv';
import type { LyricsResult } from '../lyrics-result';
import { shareOfWords } from '../share-of-words';

const LONGEST_DIFFERENCE_SECONDS = 20;
const LEAST_SCORE = 0.6;
/** Such as "(Live)". */
const ADDITIONS = /[([（【「].*?[)\]）】」]/g;

/** What lyrics are looked for by. */
export interface WantedSong {
  readonly trackName: string;
  /** Empty when it is not known. */
  readonly artistName: string;
  /** That of the video; 0 when it is not known. */
  readonly durationSeconds: number;
}

/** Of one source's results, the one that is the song. */
export function selectBestMatch(results: readonly LyricsResult[], song: WantedSong): LyricsResult | null {
  const fitting = results.filter((result) => fitsInLength(result, song));
  const [best] = fitting
    .map((result) => ({ result, score: calculateScore(result, song) }))
    .sort((a, b) => b.score - a.score);
  if (!best || best.score >= LEAST_SCORE) return best?.result ?? null;
  // One alone has no rival that may be meant instead.
  const [alone, ...rivals] = fitting.filter((result) => !onlySingsOf(result, song));
  const isSong = alone && rivals.length === 0 && (isWrittenOtherwise(alone, song) || isNamedInFull(alone, song));
  return isSong ? alone : null;
}

/** QQ Music searches the words of all songs, too. */
function onlySingsOf({ source, trackName, artistName }: LyricsResult, song: WantedSong): boolean {
  const [found, wanted] = [`${trackName} ${artistName}`, `${song.trackName} ${song.artistName}`];
  return source === 'qqmusic' && shareOfWords(sify(found), sify(wanted)) === 0;
}

/** A service adds to a title, as "(Live)", and a video has its own in two languages or amid a whole sentence. */
function isWrittenOtherwise({ trackName, artistName }: LyricsResult, song: WantedSong): boolean {
  const isByArtist = song.artistName === '' || shareOfWords(artistName, song.artistName) > 0;
  return isByArtist && shareOfWords(trackName.replaceAll(ADDITIONS, ' '), song.trackName) > 0.5;
}

/** Short titles in traditional characters may share none with the simplified ones. So whole words count here. */
function isNamedInFull({ trackName, artistName }: LyricsResult, song: WantedSong): boolean {
  const title = trackName.replaceAll(ADDITIONS, ' ');
  const isByOneOf = (names: string) => artistName.split(', ').some((artist) => holdsAll(names, artist));
  if (holdsAll(song.trackName, title)) return song.artistName === '' || isByOneOf(song.artistName);
  // Some videos name the song before its artist.
  return holdsAll(song.artistName, title) && isByOneOf(song.trackName);
}

function holdsAll(wanted: string, found: string): boolean {
  const [words, wantedWords] = [wholeWordsOf(found), new Set(wholeWordsOf(wanted))];
  return words.length > 0 && words.every((word) => wantedWords.has(word));
}

/** In simplified characters, those that stand together as one word. */
function wholeWordsOf(name: string): string[] {
  const spaced = sify(name.toLowerCase()).replaceAll(/\p{Script=Latin}+/gu, ' $& ');
  return spaced.split(/[^\p{L}\p{N}]+/u).filter(Boolean);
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
