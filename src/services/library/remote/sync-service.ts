import type { Playlist } from '../../../data/models/playlist';
import type { Track } from '../../../data/models/track';
import type { AccountRepository } from '../../../data/repositories/account-repository';
import type { PlaylistRepository } from '../../../data/repositories/playlist-repository';
import type { TrackRepository } from '../../../data/repositories/track-repository';
import { isCopyOf } from '../../../data/sources/remote-playlist-id-parser';
import { PERSONAL_PLAYLIST_IDS } from '../../../youtube_harvest/reverse_engineering/youtube-config';
import type { RemotePlaylistEditResult } from './edit-result';

export interface RemotePlaylistSyncTools {
  readonly playlists: PlaylistRepository;
  readonly tracks: TrackRepository;
  readonly accounts: Pick<AccountRepository, 'getByPlatform'>;
  readonly addLocally: (playlistId: number, tracks: readonly Track[]) => Promise<unknown>;
  /** False when the tracks are still there. */
  readonly removeLocally: (playlistId: number, trackIds: readonly number[]) => Promise<boolean>;
  /** Does not wait for the refresh. */
  readonly startRefresh: (playlist: Playlist) => void;
}

/** Has the imported copies of remote playlists show what was changed at the service. */
export class RemotePlaylistSyncService {
  readonly #tools: RemotePlaylistSyncTools;

  constructor(tools: RemotePlaylistSyncTools) {
    this.#tools = tools;
  }

  async findMatchingImportedPlaylists(remotePlaylistId: string, sourceType: string): Promise<Playlist[]> {
    const copies = (await this.#tools.playlists.getImported()).filter((playlist) =>
      isCopyOf(playlist, sourceType, remotePlaylistId.trim()),
    );
    if (!PERSONAL_PLAYLIST_IDS.includes(remotePlaylistId.trim())) return copies;
    const account = await this.#tools.accounts.getByPlatform(sourceType);
    return copies.filter((playlist) => !playlist.isOfAnotherAccount(account?.userId));
  }

  /**
   * What is gone leaves the copies at once: a refresh removes nothing when the list is not whole, as with a private
   * video in it. Where that fails, it is noted against the tracks.
   */
  async follow(result: RemotePlaylistEditResult, sourceType: string): Promise<void> {
    await this.#addMoved(result, sourceType);
    for (const id of new Set([...result.changedRemotePlaylistIds, ...result.gone.keys()])) {
      for (const playlist of await this.findMatchingImportedPlaylists(id, sourceType)) {
        const isEmptied = await this.#removeGone(playlist, [...(result.gone.get(id) ?? [])], result);
        // A service answers for an emptied list as for a hidden one, so that its refresh could only fail.
        if (result.changedRemotePlaylistIds.has(id) && !isEmptied) this.#tools.startRefresh(playlist);
      }
    }
  }

  /**
   * What went from one playlist to another joins the other's copies before it leaves: a track that no playlist holds is
   * deleted, and its download forgotten.
   */
  async #addMoved({ gone, joined }: RemotePlaylistEditResult, sourceType: string): Promise<void> {
    const leaving = new Set([...gone.values()].flatMap((tracks) => Array.from(tracks, ({ sourceId }) => sourceId)));
    for (const [id, tracks] of joined) {
      const movedIds = tracks.map(({ sourceId }) => sourceId).filter((sourceId) => leaving.has(sourceId));
      const stored = await this.#tools.tracks.getBySourceIds(movedIds);
      const moved = stored.filter((track) => track.sourceType === sourceType);
      if (moved.length === 0) continue;
      for (const copy of await this.findMatchingImportedPlaylists(id, sourceType)) {
        await this.#tools.addLocally(copy.id, moved);
      }
    }
  }

  /** A service keeps whole videos, so all parts of one leave together. True when nothing is left. */
  async #removeGone(playlist: Playlist, gone: readonly Track[], result: RemotePlaylistEditResult): Promise<boolean> {
    const goneVideos = new Set(gone.map(({ groupKey }) => groupKey));
    const stored = await this.#tools.tracks.getBySourceIds(gone.map(({ sourceId }) => sourceId));
    const leaving = stored.filter(({ id, groupKey }) => playlist.trackIds.includes(id) && goneVideos.has(groupKey));
    if (leaving.length === 0) return false;

    const leavingVideos = new Set(leaving.map(({ groupKey }) => groupKey));
    const tracks = gone.filter(({ groupKey }) => leavingVideos.has(groupKey));
    const trackIds = leaving.map(({ id }) => id);
    if (await this.#tools.removeLocally(playlist.id, trackIds)) {
      for (const track of tracks) result.removedFromCopies.add(track);
    } else {
      result.fail(tracks, new Error(`Failed to remove confirmed remote tracks from local playlist ${playlist.id}`));
    }
    return leaving.length === playlist.trackCount;
  }
}
