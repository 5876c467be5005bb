import { YOUTUBE_ORIGIN } from '../../../../youtube_harvest/reverse_engineering/youtube-config';
import type { YouTubePlaylistInfo } from '../../../account/youtube/youtube-playlist-listing';
import type { YouTubePlaylistService } from '../../../account/youtube/youtube-playlist-service';
import type { Holding } from '../playlist-marks';
import { type AccountPlaylist, holdingsOf, type PlaylistCatalog } from './playlist-catalog';

export function youtubeCatalog(service: YouTubePlaylistService): PlaylistCatalog {
  const list = async () => (await service.getPlaylists()).map(toPlaylist);

  async function* lookUpOne(playlists: readonly AccountPlaylist[], videoId: string) {
    const ask = async ({ id }: AccountPlaylist): Promise<Holding[]> =>
      (await service.checkVideoInPlaylist(id, videoId)) ? [[id, videoId]] : [];
    yield* await Promise.all(playlists.map(ask));
  }

  async function* lookUpSeveral(playlists: readonly AccountPlaylist[], videoIds: ReadonlySet<string>) {
    for (const { id } of playlists) yield await holdingsOf(id, service.getVideoIdsInPlaylist(id, videoIds));
  }

  return {
    list,
    async listFor(tracks) {
      const playlists = await list();
      const videoIds = new Set(tracks.map(({ sourceId }) => sourceId));
      const [first] = videoIds;
      const holdings = first && videoIds.size === 1 ? lookUpOne(playlists, first) : lookUpSeveral(playlists, videoIds);
      return { playlists, holdings };
    },
    async create(title, privacy) {
      const playlistId = await service.createPlaylist(title, privacy);
      return toPlaylist({ playlistId, title, videoCount: 0, thumbnailUrl: null });
    },
  };
}

function toPlaylist({ playlistId: id, title, videoCount, thumbnailUrl }: YouTubePlaylistInfo): AccountPlaylist {
  const url = `${YOUTUBE_ORIGIN}/playlist?list=${encodeURIComponent(id)}`;
  return { id, name: title, trackCount: videoCount, coverUrl: thumbnailUrl, url };
}
