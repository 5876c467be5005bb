import type { Track } from '../../data/models/track';
import type { AudioStreamConfig, AudioStreamResult, RequestHeaders } from '../../data/sources/capabilities';
import { contentEquals } from '../../state/content-equals';

const MAXIMUM_STREAMS = 32;

/** What a stream was resolved with; another quality or login may get another stream. */
export interface ResolutionTerms {
  readonly config: AudioStreamConfig;
  readonly authHeaders: RequestHeaders | null;
}

/** The streams resolved last, so that a track which is played again needs no request. */
export class ResolvedStreamCache {
  /** From the least to the most recently used. */
  readonly #streams = new Map<string, { readonly stream: AudioStreamResult; readonly terms: ResolutionTerms }>();

  remember(track: Track, stream: AudioStreamResult, { config, authHeaders }: ResolutionTerms): void {
    const key = streamKey(track);
    this.#streams.delete(key);
    this.#streams.set(key, { stream, terms: { config, authHeaders } });
    const [oldest] = this.#streams.keys();
    if (this.#streams.size > MAXIMUM_STREAMS && oldest !== undefined) this.#streams.delete(oldest);
  }

  /** The stream that the track still carries, if it was resolved on the same terms. Any other is forgotten. */
  reuse(track: Track, { config, authHeaders }: ResolutionTerms, now: Date): AudioStreamResult | null {
    if (!track.hasValidAudioUrl(now)) return null;
    const known = this.#streams.get(streamKey(track));
    this.forget(track);
    if (known?.stream.url !== track.audioUrl || !contentEquals(known.terms, { config, authHeaders })) return null;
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

/** Parts of a video share their key until they have learned their cid. */
export function streamKey(track: Track): string {
  return `${track.uniqueKey}|${track.pageNum ?? ''}`;
}
