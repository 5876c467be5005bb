import type { Playlist } from '../../../data/models/playlist';
import type { Dialogs } from '../dialog-host';

// The forms are no part of the first screen, so they come when one is wanted.

/** Answers the new playlist; undefined when the person thought better of it. */
export async function showCreatePlaylistDialog(dialogs: Dialogs): Promise<Playlist | undefined> {
  const { CreatePlaylistDialog } = await import('./playlist-dialog');
  return dialogs.open<Playlist>((dialog) => <CreatePlaylistDialog {...dialog} />);
}

export async function showEditPlaylistDialog(dialogs: Dialogs, playlist: Playlist): Promise<void> {
  const { EditPlaylistDialog } = await import('./playlist-dialog');
  await dialogs.open((dialog) => <EditPlaylistDialog {...dialog} playlist={playlist} />);
}
