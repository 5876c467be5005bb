import { useMemo } from 'react';
import { toastServiceProvider } from '../../core/toasts/toast-service';
import { audioControllerProvider } from '../../providers/audio/audio-controller';
import { useContainer } from '../../state/react';
import { TrackActionCoordinator } from './track-action-coordinator';
import { useIsShown } from './use-is-shown';

/** One for a page, not for a row: rows go when they are scrolled away. */
export function useTrackActions(): TrackActionCoordinator {
  const container = useContainer();
  const isShown = useIsShown();
  return useMemo(() => {
    const player = container.read(audioControllerProvider.notifier);
    return new TrackActionCoordinator(player, container.read(toastServiceProvider), isShown);
  }, [container, isShown]);
}
