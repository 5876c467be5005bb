import { Logger } from '../../../core/logging/logger';
import type { Playlist } from '../../../data/models/playlist';
import { SourceIds } from '../../../data/models/source-ids';
import type { Track } from '../../../data/models/track';
import { RemotePlaylistIdParser } from '../../../data/sources/remote-playlist-id-parser';
import { NOTHING_TO_DO, type RemotePlaylistEditAdapter, unsupportedEditAdapter } from './edit-adapters';
import { planSelectionEdit, type SelectionEdit } from './edit-plan';
import { RemotePlaylistEditResult } from './edit-result';
import { noMarks } from './playlist-marks';
import type { RemotePlaylistSyncService } from './sync-service';

const log = new Logger('RemotePlaylistEditController');

export interface RemotePlaylistEditTools {
  /** By source type. */
  readonly adapters: Readonly<Record<string, RemotePlaylistEditAdapter>>;
  readonly sync: RemotePlaylistSyncService;
  /** False when the tracks are still there. */
  readonly removeLocally: (playlistId: number, trackIds: readonly number[]) => Promise<boolean>;
  readonly isLoggedIn: (sourceType: string) => boolean;
}

/**
 * Edits the playlists of an account and has their imported copies follow. An edit never fails as a whole: each request
 * is sent once, and its failure is noted against its tracks.
 */
export class RemotePlaylistEditController {
  readonly #tools: RemotePlaylistEditTools;

  constructor(tools: RemotePlaylistEditTools) {
    this.#tools = tools;
  }

  async submitSelectionEdit(edit: SelectionEdit): Promise<RemotePlaylistEditResult> {
    const result = await this.#send(edit);
    await this.#refreshCopies(edit.sourceType, result);
    return result;
  }

  /** Only what the service has given up leaves the local playlist. */
  async removeTracksFromImportedPlaylist(
    playlist: Playlist,
    tracks: readonly Track[],
  ): Promise<RemotePlaylistEditResult> {
    const sourceType = playlist.importSourceType ?? tracks[0]?.sourceType ?? SourceIds.youtube;
    const remoteId = RemotePlaylistIdParser.parse(sourceType, playlist.sourceUrl ?? '');
    if (!remoteId) {
      const result = new RemotePlaylistEditResult();
      result.skip(tracks.filter((track) => track.sourceType === sourceType));
      return result;
    }
    const result = await this.#send({ sourceType, tracks, marks: { ...noMarks, initial: new Set([remoteId]) } });
    await this.#removeLocally(playlist.id, result);
    const removedIds = new Set(Array.from(result.confirmedRemoved, ({ id }) => id));
    // A service answers for an emptied list as for a hidden one, so that its refresh could only fail.
    if (playlist.trackIds.some((id) => !removedIds.has(id))) await this.#refreshCopies(sourceType, result);
    return result;
  }

  async #send(edit: SelectionEdit): Promise<RemotePlaylistEditResult> {
    const plan = planSelectionEdit(edit, this.#tools.isLoggedIn);
    const adapter = this.#tools.adapters[plan.sourceType] ?? unsupportedEditAdapter;
    const result = new RemotePlaylistEditResult();
    result.skip(plan.skippedTracks);
    for (const request of adapter(plan)) {
      try {
        if ((await request.send()) === NOTHING_TO_DO) result.skip(request.tracks);
        else result.confirm(request);
      } catch (error) {
        log.error(`Remote edit failed for ${request.tracks.map(({ uniqueKey }) => uniqueKey).join(', ')}`, error);
        result.fail(request.tracks, error);
      }
    }
    return result;
  }

  async #removeLocally(playlistId: number, result: RemotePlaylistEditResult): Promise<void> {
    const tracks = [...result.confirmedRemoved];
    const trackIds = tracks.map(({ id }) => id);
    try {
      if (tracks.length === 0 || (await this.#tools.removeLocally(playlistId, trackIds))) return;
      result.fail(tracks, new Error(`Failed to remove confirmed remote tracks from local playlist ${playlistId}`));
    } catch (error) {
      result.fail(tracks, error);
    }
  }

  async #refreshCopies(sourceType: string, { changedRemotePlaylistIds }: RemotePlaylistEditResult): Promise<void> {
    try {
      await this.#tools.sync.refreshMatchingImportedPlaylists(changedRemotePlaylistIds, sourceType);
    } catch (error) {
      log.error('Failed to refresh imported playlists after remote edit', error);
    }
  }
}
