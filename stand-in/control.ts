/** Live status as Bilibili numbers it: off, live, replay. */
export type RoomStatus = 0 | 1 | 2;

export type QrState = 'waiting' | 'scanned' | 'expired' | 'confirmed';

/** What can be changed while the stand-in runs, by a test or by POST /_control. */
export interface StandInControl {
  /** Status of live rooms by real room id, in place of their own. */
  live: Record<string, RoomStatus>;
  /** What the next polls of a login QR code find; "auto" goes from waiting over scanned to confirmed by itself. */
  qr: 'auto' | QrState;
  /** HTTP status with which every request for a path fails, such as {"/x/web-interface/nav": 503}. */
  fail: Record<string, number>;
  /** Nothing answers, as if there were no network. */
  isOffline: boolean;
}

export function defaultControl(): StandInControl {
  return { live: {}, qr: 'auto', fail: {}, isOffline: false };
}
