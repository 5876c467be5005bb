import type { Track } from '../../../../data/models/track';
import { BILIBILI_SPACE_SITE } from '../../../../data/sources/bilibili/bilibili-config';
import type { BilibiliFavFolder, BilibiliFavoritesService } from '../../../account/bilibili/bilibili-favorites-service';
import { byVideo } from '../edit-plan';
import type { Holding } from '../playlist-marks';
import { type AccountPlaylist, nothingHeld, type PlaylistCatalog } from './playlist-catalog';

/** The service tells for a video which folders hold it, along with the list of them. */
export function bilibiliCatalog(service: BilibiliFavoritesService): PlaylistCatalog {
  const list = async () => (await service.getFavFolders()).map(toPlaylist);
  const foldersFor = async (video: Track) => service.getFavFolders({ videoAid: await service.getVideoAid(video) });

  async function* lookUp(videos: readonly Track[]) {
    for (const video of videos) yield holdingsIn(await foldersFor(video).catch(nothingHeld), video);
  }

  return {
    list,
    async listFor(tracks) {
      const videos = byVideo(tracks).map(([video]) => video);
      const [video, ...others] = videos;
      if (!video || others.length > 0) return { playlists: await list(), holdings: lookUp(videos) };
      const folders = await foldersFor(video);
      return { playlists: folders.map(toPlaylist), holdings: [holdingsIn(folders, video)] };
    },
    create: async (name, privacy) => toPlaylist(await service.createFavFolder(name, privacy === 'PRIVATE')),
  };
}

function holdingsIn(folders: readonly BilibiliFavFolder[], { sourceId }: Track): Holding[] {
  return folders.filter(({ isFavorited }) => isFavorited).map(({ id }) => [String(id), sourceId]);
}

function toPlaylist({ id, title, mediaCount, cover, isDefault }: BilibiliFavFolder): AccountPlaylist {
  const url = `${BILIBILI_SPACE_SITE}/0/favlist?fid=${id}`;
  return { id: String(id), name: title, trackCount: mediaCount, coverUrl: cover, url, isDefault };
}
