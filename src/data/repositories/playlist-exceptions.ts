import { t } from '../../i18n/texts';

export class PlaylistNotFoundException extends Error {
  override readonly name = 'PlaylistNotFoundException';
  readonly playlistId: number;

  constructor(playlistId: number) {
    super(`There is no playlist ${playlistId}`);
    this.playlistId = playlistId;
  }

  override toString(): string {
    return t.importSource.playlistIdNotFound({ id: this.playlistId });
  }
}

export class PlaylistNameExistsException extends Error {
  override readonly name = 'PlaylistNameExistsException';
  readonly playlistName: string;

  constructor(playlistName: string) {
    super(`There is a playlist "${playlistName}" already`);
    this.playlistName = playlistName;
  }

  override toString(): string {
    return t.importSource.playlistNameExists({ name: this.playlistName });
  }
}
