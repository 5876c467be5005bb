import type { PlaybackEndReason } from './playback-end-reason';

/** A status of 5xx or 429, in the words of the media relay, which feeds every engine. */
const BUSY_STATUS = /response code: (5\d\d|429)\b/;

/** A server that fails or asks for patience may answer a little later, as a broken connection may. */
export function busyServerReason(message: string): PlaybackEndReason | null {
  const [raw] = BUSY_STATUS.exec(message) ?? [];
  return raw ? { type: 'TransportFailed', kind: 'unknown', raw } : null;
}
