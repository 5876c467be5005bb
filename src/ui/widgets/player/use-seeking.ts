import { useState } from 'react';
import { audioControllerProvider } from '../../../providers/audio/audio-controller';
import { shownProgressProvider } from '../../../providers/audio/shown-progress';
import { playbackProgress } from '../../../services/audio/player-state';
import { useContainer, useWatch } from '../../../state/react';

interface Choice {
  readonly fraction: number;
  /** A choice ends with its track. */
  readonly trackKey: string | undefined;
  /** Playback is on its way there. */
  readonly isMade: boolean;
}

export interface Seeking {
  /** 0 while it is unknown. */
  readonly durationMs: number;
  readonly positionMs: number;
  /** From 0 to 1: where playback stands, or where the person wants it until it has arrived there. */
  readonly fraction: number;
  /** The person has not let go yet. */
  readonly isChoosing: boolean;
  choose(fraction: number): void;
  seek(fraction: number): void;
  cancel(): void;
}

/** The state of a bar that shows playback and moves it. Playback moves once, when the choice is made. */
export function useSeeking(): Seeking {
  const container = useContainer();
  const { durationMs, positionMs, trackKey } = useWatch(shownProgressProvider);
  const [latest, setChoice] = useState<Choice | null>(null);
  const choice = latest?.trackKey === trackKey ? latest : null;

  const seek = async (fraction: number) => {
    const made = { fraction: within01(fraction), trackKey, isMade: true };
    setChoice(made);
    await container.read(audioControllerProvider.notifier).seekToProgress(made.fraction);
    setChoice((present) => (present === made ? null : present));
  };
  return {
    durationMs,
    positionMs: choice ? Math.round(durationMs * choice.fraction) : positionMs,
    fraction: choice?.fraction ?? within01(playbackProgress({ positionMs, durationMs })),
    isChoosing: choice?.isMade === false,
    choose: (fraction) => setChoice({ fraction: within01(fraction), trackKey, isMade: false }),
    seek: (fraction) => void seek(fraction),
    cancel: () => setChoice(null),
  };
}

function within01(fraction: number): number {
  return Math.min(Math.max(fraction, 0), 1);
}
