import { type InitialFields, setFields } from './initial-fields';

/** That a track belongs to a playlist, and where its file for that playlist lies. */
export class PlaylistDownloadInfo {
  /** 0 for no playlist. */
  playlistId = 0;
  /** As it was when the entry was written. */
  playlistName = '';
  /** Empty when the track is not downloaded for this playlist. */
  downloadPath = '';

  constructor(fields: InitialFields<PlaylistDownloadInfo> = {}) {
    setFields<PlaylistDownloadInfo>(this, fields);
  }

  get isDownloaded(): boolean {
    return this.downloadPath !== '';
  }

  copy(): PlaylistDownloadInfo {
    return new PlaylistDownloadInfo(this);
  }

  toString(): string {
    return (
      `PlaylistDownloadInfo(playlistId: ${this.playlistId}, name: ${this.playlistName}, ` +
      `downloadPath: ${this.downloadPath})`
    );
  }
}
