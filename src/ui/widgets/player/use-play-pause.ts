import { audioControllerProvider } from '../../../providers/audio/audio-controller';
import { useContainer, useWatch } from '../../../state/react';
import type { PlayPauseButtonProps } from './play-pause-button';

export function usePlayPause(): PlayPauseButtonProps {
  const controller = useContainer().read(audioControllerProvider.notifier);
  const state = useWatch(audioControllerProvider, ({ isPlaying, isLoading, loadsToPlay, isBuffering }) => ({
    isPlaying,
    isLoading: (isLoading && loadsToPlay) || isBuffering,
  }));
  return { ...state, onPress: () => void controller.togglePlayPause() };
}
