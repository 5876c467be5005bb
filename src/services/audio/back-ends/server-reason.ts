import type { PlaybackEndReason } from './playback-end-reason';

/** What a media server means by a status that came instead of the medium. Nobody else judges it. */
export function serverReason(status: number, raw: string): PlaybackEndReason {
  // It fails or asks for patience, and may answer a little later, as a broken connection may.
  if (status >= 500 || status === 429) return { type: 'TransportFailed', kind: 'busy', raw };
  // That a medium is gone is told of that medium only.
  return { type: status === 404 || status === 410 ? 'MediaUnopenable' : 'ServerRefused', raw };
}
