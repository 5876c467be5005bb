import { isSourceFailure } from '../../core/errors/source-failure';
import { isToldOfSong } from '../../core/errors/user-message';
import { WordedError } from '../../core/errors/worded-error';
import { t } from '../../i18n/texts';

export class ImportException extends WordedError {
  override readonly name: string = 'ImportException';
}

/** Waits for a remote playlist. The usual words for what is missing or refused speak of a song; here there is none. */
export async function wordedForPlaylist<T>(request: Promise<T>): Promise<T> {
  try {
    return await request;
  } catch (cause) {
    throw isToldOfSong(cause) ? new ImportException(t.importSource.playlistEmptyOrInaccessible, { cause }) : cause;
  }
}

/** Whether YouTube showed no songs of a playlist, as it does for one that is empty or hidden. */
export function isEmptyOrInaccessible(error: unknown): boolean {
  return isSourceFailure(error) && error.code === 'private_or_inaccessible';
}
