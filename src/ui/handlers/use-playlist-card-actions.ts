import { useMemo } from 'react';
import { toastServiceProvider } from '../../core/toasts/toast-service';
import { audioControllerProvider } from '../../providers/audio/audio-controller';
import { playlistServiceProvider } from '../../services/library/playlist-service';
import { useContainer } from '../../state/react';
import { PlaylistCardActions } from './playlist-card-actions';
import { useIsShown } from './use-is-shown';

/** Call this once per page, not per card, because cards unmount when scrolled out of view. */
export function usePlaylistCardActions(): PlaylistCardActions {
  const container = useContainer();
  const isShown = useIsShown();
  return useMemo(() => {
    const player = container.read(audioControllerProvider.notifier);
    const playlists = container.read(playlistServiceProvider);
    return new PlaylistCardActions(player, playlists, container.read(toastServiceProvider), isShown);
  }, [container, isShown]);
}
