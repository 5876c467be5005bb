import type { Playlist } from '../../../data/models/playlist';
import type { PlaylistRepository } from '../../../data/repositories/playlist-repository';
import { RemotePlaylistIdParser } from '../../../data/sources/remote-playlist-id-parser';

/** Has the imported copies of remote playlists show what was changed at the service. */
export class RemotePlaylistSyncService {
  readonly #playlists: PlaylistRepository;
  readonly #startRefresh: (playlist: Playlist) => void;

  constructor(playlists: PlaylistRepository, startRefresh: (playlist: Playlist) => void) {
    this.#playlists = playlists;
    this.#startRefresh = startRefresh;
  }

  async findMatchingImportedPlaylists(remotePlaylistIds: Iterable<string>, sourceType: string): Promise<Playlist[]> {
    const ids = new Set(Array.from(remotePlaylistIds, (id) => id.trim()));
    if (ids.size === 0) return [];
    return (await this.#playlists.getImported()).filter(({ importSourceType, isMix, sourceUrl }) => {
      const remoteId = RemotePlaylistIdParser.parse(sourceType, sourceUrl ?? '');
      return importSourceType === sourceType && !isMix && remoteId !== null && ids.has(remoteId);
    });
  }

  /** Does not wait for the refreshes. */
  async refreshMatchingImportedPlaylists(remotePlaylistIds: Iterable<string>, sourceType: string): Promise<Playlist[]> {
    const playlists = await this.findMatchingImportedPlaylists(remotePlaylistIds, sourceType);
    for (const playlist of playlists) this.#startRefresh(playlist);
    return playlists;
  }
}
