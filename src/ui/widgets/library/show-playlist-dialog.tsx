import type { Playlist } from '../../../data/models/playlist';
import type { Dialogs } from '../dialogs/dialog-host';

/** Answers the new playlist; undefined when the person thought better of it. */
export async function showCreatePlaylistDialog(
  dialogs: Dialogs,
  { isNameOnly = false } = {},
): Promise<Playlist | undefined> {
  const forms = await load(() => import('./playlist-dialog'));
  return (
    forms && dialogs.open<Playlist>((dialog) => <forms.CreatePlaylistDialog {...dialog} isNameOnly={isNameOnly} />)
  );
}

export async function showEditPlaylistDialog(dialogs: Dialogs, playlist: Playlist): Promise<void> {
  const forms = await load(() => import('./playlist-dialog'));
  await (forms && dialogs.open((dialog) => <forms.EditPlaylistDialog {...dialog} playlist={playlist} />));
}

export async function showImportPlaylistDialog(dialogs: Dialogs): Promise<void> {
  const form = await load(() => import('../import/import-playlist-dialog'));
  await (form && dialogs.open((dialog) => <form.ImportPlaylistDialog {...dialog} />));
}

let isLoading = false;

/** They are no part of the first screen. Undefined for a second press while they are on their way. */
async function load<Module>(importModule: () => Promise<Module>): Promise<Module | undefined> {
  if (isLoading) return undefined;
  isLoading = true;
  try {
    return await importModule();
  } finally {
    isLoading = false;
  }
}
