import * as v from 'valibot';

/** Lyrics as a source hands them over, and as the cache keeps them. A text that is empty counts as absent. */
export interface LyricsResult {
  /** With `source`, what fetches them again. */
  readonly id: string;
  readonly trackName: string;
  readonly artistName: string;
  readonly albumName: string;
  /** Whole seconds; 0 when the source gave none. */
  readonly duration: number;
  readonly instrumental: boolean;
  readonly plainLyrics: string | null;
  /** LRC, as are the translation and the romanisation. */
  readonly syncedLyrics: string | null;
  /** "netease", "qqmusic" or "lrclib". */
  readonly source: string;
  readonly translatedLyrics: string | null;
  readonly romajiLyrics: string | null;
}

const name = v.nullish(v.string(), '');
const lyricsText = v.nullish(v.string(), null);

const schema = v.object({
  id: v.nullish(v.union([v.string(), v.pipe(v.number(), v.integer(), v.transform(String))]), '0'),
  trackName: name,
  artistName: name,
  albumName: name,
  duration: v.nullish(v.pipe(v.number(), v.transform(Math.trunc)), 0),
  instrumental: v.nullish(v.boolean(), false),
  plainLyrics: lyricsText,
  syncedLyrics: lyricsText,
  source: v.nullish(v.string(), 'lrclib'),
  translatedLyrics: lyricsText,
  romajiLyrics: lyricsText,
});

export const LyricsResult = {
  /** What is not given is absent. */
  of(fields: Partial<LyricsResult> & Pick<LyricsResult, 'id' | 'source'>): LyricsResult {
    return LyricsResult.fromJson(fields);
  },

  /** Reads a file of the cache or a record of LRCLIB. One field of a wrong type fails the whole. */
  fromJson(json: unknown): LyricsResult {
    if (Array.isArray(json)) throw new TypeError('Lyrics are an object, not a list');
    return v.parse(schema, json);
  },
};
