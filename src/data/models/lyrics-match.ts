import { type InitialFields, setFields } from './initial-fields';
import { unsavedId } from './stored-record';

/** Which lyrics belong to a track, or that the person took them away. A track has one at most. */
export class LyricsMatch {
  id = unsavedId;
  trackUniqueKey: string;
  /** "netease", "qqmusic" or "lrclib"; empty, as the id is, where the person took the lyrics away. */
  lyricsSource: string;
  /** The lyrics' id at that source. */
  externalId: string;
  /** Added to the playback position: above 0, lines come earlier. */
  offsetMs = 0;
  matchedAt = new Date();
  /** By the person. Automatic matches are not, and those of earlier versions don't tell. */
  isPicked = false;

  constructor(fields: InitialFields<LyricsMatch, 'trackUniqueKey' | 'lyricsSource' | 'externalId'>) {
    this.trackUniqueKey = fields.trackUniqueKey;
    this.lyricsSource = fields.lyricsSource;
    this.externalId = fields.externalId;
    setFields<LyricsMatch>(this, fields);
  }
}
