import type { Track } from '../models/track';
import { TrackKey } from '../models/track-key';

/** Each identity once, at its first place; of several copies the one that knows most, the first of equals. */
export function uniqueTracks(tracks: readonly Track[]): Track[] {
  const unique = new Map<string, Track>();
  for (const track of tracks) {
    const key = TrackKey.of(track);
    const known = unique.get(key);
    if (!known || completeness(track) > completeness(known)) unique.set(key, track);
  }
  return [...unique.values()];
}

function completeness({ audioUrl, thumbnailUrl, durationMs, artist }: Track): number {
  return (
    (audioUrl ? 10 : 0) + (thumbnailUrl === null ? 0 : 5) + (durationMs && durationMs > 0 ? 3 : 0) + (artist ? 2 : 0)
  );
}

/** Gives a stored track what it lacks and a found copy of it knows. Answers whether anything changed. */
export function completeTrack(stored: Track, found: Track, now: Date): boolean {
  const takesAddress = Boolean(found.audioUrl) && !(stored.audioUrl && stored.hasValidAudioUrl(now));
  if (takesAddress) {
    stored.audioUrl = found.audioUrl;
    stored.audioUrlExpiry = found.audioUrlExpiry;
  }
  const filled = (['thumbnailUrl', 'durationMs', 'artist'] as const).filter((name) => fill(stored, found, name));
  return takesAddress || filled.length > 0;
}

function fill<Name extends 'thumbnailUrl' | 'durationMs' | 'artist'>(stored: Track, found: Track, name: Name): boolean {
  if (stored[name] !== null || found[name] === null) return false;
  stored[name] = found[name];
  return true;
}
