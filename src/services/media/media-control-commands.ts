import type { LoopMode } from '../../data/models/play-queue';

/** The commands of the system's media controls. A missing command has no button. */
export interface MediaControlCommands {
  readonly play?: () => Promise<void>;
  readonly pause?: () => Promise<void>;
  readonly stop?: () => Promise<void>;
  readonly next?: () => Promise<void>;
  readonly previous?: () => Promise<void>;
  readonly seek?: (positionMs: number) => Promise<void>;
  readonly setRepeatMode?: (mode: LoopMode) => Promise<void>;
  readonly setShuffleMode?: (isEnabled: boolean) => Promise<void>;
}
