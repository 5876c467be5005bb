import { playlistAddress } from '../../../../data/sources/netease/netease-links';
import type { NeteasePlaylistInfo, NeteasePlaylistService } from '../../../account/netease/netease-playlist-service';
import { type AccountPlaylist, holdingsOf, type PlaylistCatalog } from './playlist-catalog';

const PLAYLISTS_AT_ONCE = 4;

export function neteaseCatalog(service: NeteasePlaylistService): PlaylistCatalog {
  async function* lookUp(playlists: readonly AccountPlaylist[], songIds: ReadonlySet<string>) {
    for (let start = 0; start < playlists.length; start += PLAYLISTS_AT_ONCE) {
      const some = playlists.slice(start, start + PLAYLISTS_AT_ONCE);
      yield* await Promise.all(some.map(({ id }) => holdingsOf(id, service.getTrackIdsInPlaylist(id, songIds))));
    }
  }

  return {
    list: async () => (await service.getPlaylists()).map(toPlaylist),
    async listFor(tracks) {
      const playlists = (await service.getWritablePlaylists()).map(toPlaylist);
      return { playlists, holdings: lookUp(playlists, new Set(tracks.map(({ sourceId }) => sourceId))) };
    },
    async create(name, privacy) {
      const id = await service.createPlaylist(name, privacy === 'PRIVATE');
      return toPlaylist({ id, name, trackCount: 0, coverImgUrl: null, isOwn: true });
    },
  };
}

function toPlaylist({ id, name, trackCount, coverImgUrl }: NeteasePlaylistInfo): AccountPlaylist {
  return { id, name, trackCount, coverUrl: coverImgUrl, url: playlistAddress(id) };
}
