import { useMemo } from 'react';
import { toastServiceProvider } from '../../core/toasts/toast-service';
import { audioControllerProvider } from '../../providers/audio/audio-controller';
import { playlistServiceProvider } from '../../services/library/playlist-service';
import { useContainer } from '../../state/react';
import { PlaylistCardActions } from './playlist-card-actions';
import { useIsMounted } from './use-is-mounted';

/** Call this once per page, not per card, because cards unmount when scrolled out of view. */
export function usePlaylistCardActions(): PlaylistCardActions {
  const container = useContainer();
  const isMounted = useIsMounted();
  return useMemo(() => {
    const player = container.read(audioControllerProvider.notifier);
    const playlists = container.read(playlistServiceProvider);
    return new PlaylistCardActions(player, playlists, container.read(toastServiceProvider), isMounted);
  }, [container, isMounted]);
}
