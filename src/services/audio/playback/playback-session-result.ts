import type { Track } from '../../../data/models/track';
import type { AudioStreamResult } from '../../../data/sources/capabilities';

/** How a play request ended. */
export type PlaybackSessionResult =
  | {
      readonly kind: 'completed';
      readonly requestId: number;
      /** The track that plays; it may have learned its part and its place in the library. */
      readonly track: Track;
      /** Null for a downloaded file. */
      readonly streamResult: AudioStreamResult | null;
    }
  | { readonly kind: 'failed'; readonly requestId: number; readonly error: unknown }
  /** A newer request, a cancel or the end of the session took over. */
  | { readonly kind: 'superseded'; readonly requestId: number };
