import { TrackIndex } from '../models/same-track';
import { unsavedId } from '../models/stored-record';
import type { Track } from '../models/track';

/** What a stored track takes from a found copy, when it has none. */
const completedFields = ['title', 'thumbnailUrl', 'durationMs', 'artist', 'cid', 'pageNum', 'pageCount'] as const;
/** Of a video as a whole they are others than of its part. */
const partFields = ['title', 'durationMs', 'parentTitle'] as const;
/** They change when parts come and go. */
const placeFields = ['pageNum', 'pageCount'] as const;

/** Each track once, at its first place; of several copies the one that knows most, the first of equals. */
export function uniqueTracks(tracks: readonly Track[]): Track[] {
  const firstCopies = new TrackIndex();
  const bestCopies = new Map<Track, Track>();
  for (const track of tracks) {
    const first = firstCopies.claim(track) ?? track;
    const best = bestCopies.get(first);
    if (!best) firstCopies.add(track);
    if (!best || completeness(track) > completeness(best)) bestCopies.set(first, track);
  }
  return [...bestCopies.values()];
}

function completeness({ audioUrl, thumbnailUrl, durationMs, artist }: Track): number {
  return (
    (audioUrl ? 10 : 0) + (thumbnailUrl === null ? 0 : 5) + (durationMs && durationMs > 0 ? 3 : 0) + (artist ? 2 : 0)
  );
}

/** Readies a track that the library does not hold for being stored. One that was deleted forgets its playlists. */
export function asNewTrack(track: Track): Track {
  if (track.id !== unsavedId) track.playlistInfo = [];
  return track;
}

/**
 * Gives a stored track what it lacks and a found copy of it knows. What was known of a video gives way to what is known
 * of its part, whose place the service says. Answers whether anything changed.
 */
export function completeTrack(stored: Track, found: Track, now: Date): boolean {
  const hasOtherAddress = Boolean(found.audioUrl) && found.audioUrl !== stored.audioUrl;
  const takesAddress = hasOtherAddress && !(stored.audioUrl && stored.hasValidAudioUrl(now));
  if (takesAddress) {
    stored.audioUrl = found.audioUrl;
    stored.audioUrlExpiry = found.audioUrlExpiry;
  }
  const taken = [
    ...(isTitledAsVideo(stored) && isPartOfSeveral(found) ? partFields : []),
    ...(isPlacedByService(found) ? placeFields : []),
    ...completedFields.filter((name) => isMissing(stored[name])),
  ].filter((name) => take(stored, found, name));
  return takesAddress || taken.length > 0;
}

/** Older libraries also hold first parts that know the title of their video, and have it as their own. */
function isTitledAsVideo({ title, parentTitle }: Track): boolean {
  return isMissing(parentTitle) || parentTitle === title;
}

function isPartOfSeveral({ cid, pageCount, parentTitle }: Track): boolean {
  return cid !== null && parentTitle !== null && pageCount !== 1;
}

/** Stored tracks, files and the history tell where the part was at their time. The last doesn't know the count. */
function isPlacedByService({ id, playlistInfo, cid, pageNum, pageCount }: Track): boolean {
  return id === unsavedId && playlistInfo.length === 0 && cid !== null && pageNum !== null && pageCount !== null;
}

/** Texts are empty where an answer of a service could not be read. */
function isMissing(value: Track[keyof Track]): boolean {
  return value === null || value === '';
}

function take<Name extends keyof Track>(stored: Track, found: Track, name: Name): boolean {
  if (isMissing(found[name]) || found[name] === stored[name]) return false;
  stored[name] = found[name];
  return true;
}
