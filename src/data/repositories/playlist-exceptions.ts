import type { UserFacingFailure } from '../../core/errors/user-message';
import { t } from '../../i18n/texts';

export class PlaylistNotFoundException extends Error implements UserFacingFailure {
  override readonly name = 'PlaylistNotFoundException';
  readonly playlistId: number;

  constructor(playlistId: number) {
    super(`There is no playlist ${playlistId}`);
    this.playlistId = playlistId;
  }

  get userMessage(): string {
    return t.importSource.playlistIdNotFound({ id: this.playlistId });
  }
}

export class PlaylistNameExistsException extends Error implements UserFacingFailure {
  override readonly name = 'PlaylistNameExistsException';
  readonly playlistName: string;

  constructor(playlistName: string) {
    super(`A playlist named "${playlistName}" already exists`);
    this.playlistName = playlistName;
  }

  get userMessage(): string {
    return t.importSource.playlistNameExists({ name: this.playlistName });
  }
}
