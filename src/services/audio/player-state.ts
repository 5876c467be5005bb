import type { StreamType } from '../../data/models/settings';
import type { Track } from '../../data/models/track';
import type { QorAudioDevice, QorAudioProcessingState } from './back-ends/audio-service';

/** What plays and how it goes. */
export interface PlayerState {
  readonly isPlaying: boolean;
  /** The back end waits for data. */
  readonly isBuffering: boolean;
  /** A play request is on its way. */
  readonly isLoading: boolean;
  /** False while the track of the last time is only made ready: nobody waits for it, and a press plays it. */
  readonly loadsToPlay: boolean;
  readonly processingState: QorAudioProcessingState;
  readonly positionMs: number;
  /** Null until the back end knows it. */
  readonly durationMs: number | null;
  readonly bufferedPositionMs: number;
  readonly speed: number;
  /** 0 to 1, as restored at start-up. */
  readonly volume: number;
  /** What plays or is being prepared, also outside the queue. */
  readonly playingTrack: Track | null;
  /** The last failure; it stays until something new plays. */
  readonly error: string | null;

  /** A network failure interrupted playback and is not overcome yet. */
  readonly isNetworkError: boolean;
  /** An automatic retry is scheduled or running. */
  readonly isRetrying: boolean;
  /** Retries made for the present failure. */
  readonly retryAttempt: number;
  readonly nextRetryAt: Date | null;

  /** These four describe the resolved stream; all are null for a downloaded file. */
  readonly currentBitrate: number | null;
  readonly currentContainer: string | null;
  readonly currentCodec: string | null;
  readonly currentStreamType: StreamType | null;

  readonly audioDevices: readonly QorAudioDevice[];
  /** Null for the system's choice. */
  readonly currentAudioDevice: QorAudioDevice | null;
}

export const initialPlayerState: PlayerState = {
  isPlaying: false,
  isBuffering: false,
  isLoading: false,
  loadsToPlay: true,
  processingState: 'idle',
  positionMs: 0,
  durationMs: null,
  bufferedPositionMs: 0,
  speed: 1,
  volume: 1,
  playingTrack: null,
  error: null,
  isNetworkError: false,
  isRetrying: false,
  retryAttempt: 0,
  nextRetryAt: null,
  currentBitrate: null,
  currentContainer: null,
  currentCodec: null,
  currentStreamType: null,
  audioDevices: [],
  currentAudioDevice: null,
};

/** The track can't be played. Other failures leave the back end with something to play. */
export function hasTrackFailed({ error, processingState }: PlayerState): boolean {
  return error !== null && processingState === 'idle';
}

/** What the service says of the track, until the back end knows better. 0 when nobody does. */
export function expectedDurationMs({ durationMs, playingTrack }: PlayerState): number {
  return durationMs ?? playingTrack?.durationMs ?? 0;
}

/** 0 at the start and 1 at the end; more when the position has passed the stated duration. */
export function playbackProgress({ positionMs, durationMs }: Pick<PlayerState, 'positionMs' | 'durationMs'>): number {
  const duration = Math.trunc(durationMs ?? 0);
  return duration < 1 ? 0 : Math.trunc(positionMs) / duration;
}
