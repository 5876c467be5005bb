import type { Track } from '../../../data/models/track';
import type { AudioStreamConfig, AudioStreamResult, RequestHeaders } from '../../../data/sources/capabilities';
import { contentEquals } from '../../../state/content-equals';

const MAXIMUM_STREAMS = 32;

/** What a stream was resolved with; another quality or login may get another stream. */
export interface ResolutionTerms {
  readonly config: AudioStreamConfig;
  readonly authHeaders: RequestHeaders | null;
}

interface ResolvedStream {
  readonly stream: AudioStreamResult;
  readonly expiry: Date | null;
  readonly terms: ResolutionTerms;
}

/** The streams resolved last, so that a track which is played again needs no request. */
export class ResolvedStreamCache {
  /** From the least to the most recently used. */
  readonly #streams = new Map<string, ResolvedStream>();

  /** For as long as the address that the track carries is valid. */
  remember(track: Track, stream: AudioStreamResult, terms: ResolutionTerms): void {
    const key = streamKey(track);
    this.#streams.delete(key);
    this.#streams.set(key, { stream, expiry: track.audioUrlExpiry, terms });
    const [oldest] = this.#streams.keys();
    if (this.#streams.size > MAXIMUM_STREAMS && oldest !== undefined) this.#streams.delete(oldest);
  }

  /** A stream that was resolved on the same terms, whose address the track then carries. Any other is forgotten. */
  reuse(track: Track, terms: ResolutionTerms, now: Date): AudioStreamResult | null {
    const known = this.#streams.get(streamKey(track));
    this.forget(track);
    if (!known || !areSame(known.terms, terms)) return null;
    track.audioUrl = known.stream.url;
    track.audioUrlExpiry = known.expiry;
    if (!track.hasValidAudioUrl(now)) return null;
    this.remember(track, known.stream, known.terms);
    return known.stream;
  }

  /** Answers whether there was one. */
  forget(track: Track): boolean {
    return this.#streams.delete(streamKey(track));
  }

  clear(): void {
    this.#streams.clear();
  }
}

/** A login is known by its cookies, for the proof that YouTube wants beside them is another every second. */
function areSame(a: ResolutionTerms, b: ResolutionTerms): boolean {
  return contentEquals(a.config, b.config) && a.authHeaders?.Cookie === b.authHeaders?.Cookie;
}

/** Parts of a video are known by their number until they have learned their cid. */
export function streamKey({ uniqueKey, cid, pageNum }: Track): string {
  return cid === null && pageNum !== null ? `${uniqueKey}|${pageNum}` : uniqueKey;
}
