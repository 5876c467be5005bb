import { useEffect, useMemo, useRef } from 'react';
import { toastServiceProvider } from '../../core/toasts/toast-service';
import { audioControllerProvider } from '../../providers/audio/audio-controller';
import { useContainer } from '../../state/react';
import { TrackActionCoordinator } from './track-action-coordinator';

/** One for a page, not for a row: rows go when they are scrolled away. */
export function useTrackActions(): TrackActionCoordinator {
  const container = useContainer();
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return useMemo(() => {
    const player = container.read(audioControllerProvider.notifier);
    return new TrackActionCoordinator(player, container.read(toastServiceProvider), () => isShown.current);
  }, [container]);
}
