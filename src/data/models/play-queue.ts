import { type InitialFields, setFields } from './initial-fields';
import { unsavedId } from './stored-record';

/** In the order in which the player's loop control steps through them. */
export const loopModes = ['none', 'all', 'one'] as const;
export type LoopMode = (typeof loopModes)[number];

/** What plays, and where in it: everything that the player resumes after a restart. */
export class PlayQueue {
  id = unsavedId;
  trackIds: number[] = [];
  currentIndex = 0;
  lastPositionMs = 0;
  isShuffleEnabled = false;
  loopMode: LoopMode = 'none';
  /** The order before the last shuffle. */
  originalOrder: number[] | null = null;
  /** 1 is full volume. */
  lastVolume = 1;
  lastUpdated: Date | null = null;

  /** The queue grows from a YouTube Mix, which the three texts name. */
  isMixMode = false;
  mixPlaylistId: string | null = null;
  mixSeedVideoId: string | null = null;
  mixTitle: string | null = null;

  constructor(fields: InitialFields<PlayQueue> = {}) {
    setFields<PlayQueue>(this, fields);
  }

  get length(): number {
    return this.trackIds.length;
  }

  get isEmpty(): boolean {
    return this.length === 0;
  }

  get isNotEmpty(): boolean {
    return this.length > 0;
  }

  get currentTrackId(): number | null {
    return this.trackIds[this.currentIndex] ?? null;
  }

  get hasNext(): boolean {
    return this.currentIndex < this.length - 1;
  }

  get hasPrevious(): boolean {
    return this.currentIndex > 0;
  }

  toString(): string {
    const { id, length, currentIndex, isShuffleEnabled, loopMode } = this;
    return (
      `PlayQueue(id: ${id}, length: ${length}, currentIndex: ${currentIndex}, ` +
      `shuffle: ${isShuffleEnabled}, loop: LoopMode.${loopMode})`
    );
  }
}
