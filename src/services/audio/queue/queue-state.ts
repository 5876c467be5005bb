import type { LoopMode } from '../../../data/models/play-queue';
import type { Track } from '../../../data/models/track';

/**
 * How what plays relates to the queue: it is the queue's current track, also of a Mix; or a track played in
 * between, after which playback returns to the queue; or one that went on playing when the queue was cleared.
 */
export type PlayMode = 'queue' | 'mix' | 'temporary' | 'detached';

/** The queue as views see it. */
export interface QueueState {
  readonly queue: readonly Track[];
  /** A few of those that play next. */
  readonly upcomingTracks: readonly Track[];
  readonly currentIndex: number | null;
  /** The queue's current track, which need not be the one that plays. */
  readonly queueTrack: Track | null;
  readonly canPlayPrevious: boolean;
  readonly canPlayNext: boolean;
  readonly isShuffleEnabled: boolean;
  readonly loopMode: LoopMode;
  /** Grows with every change. */
  readonly queueVersion: number;
  readonly isMixMode: boolean;
  readonly mixTitle: string | null;
  readonly isLoadingMoreMix: boolean;
}

export const emptyQueueState: QueueState = {
  queue: [],
  upcomingTracks: [],
  currentIndex: null,
  queueTrack: null,
  canPlayPrevious: false,
  canPlayNext: false,
  isShuffleEnabled: false,
  loopMode: 'none',
  queueVersion: 0,
  isMixMode: false,
  mixTitle: null,
  isLoadingMoreMix: false,
};
