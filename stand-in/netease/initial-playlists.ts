import { type Song, songs } from '../music/songs';

export interface NeteasePlaylist {
  readonly id: number;
  name: string;
  description: string | null;
  readonly creator: { readonly userId: number; readonly nickname: string };
  isPrivate: boolean;
  songIds: number[];
}

export const listener = { userId: 41_001, nickname: '海边的听众' };
export const editor = { userId: 41_002, nickname: 'Lighthouse Radio' };
export const service = { userId: 1, nickname: '网易云音乐' };

const allSongIds = songs.map((song) => song.netease.id);

export function initialNeteasePlaylists(): NeteasePlaylist[] {
  return [
    chart(3778678, '热歌榜', (a, b) => b.playCount - a.playCount),
    chart(3779629, '新歌榜', (a, b) => b.published.getTime() - a.published.getTime()),
    chart(19723756, '飙升榜', (a, b) => a.playCount - b.playCount),
    {
      id: 700_100_001,
      name: 'Songs for the Night Ferry',
      description: 'From the last boat to the first light.',
      creator: editor,
      isPrivate: false,
      songIds: [...allSongIds],
    },
    { id: 700_100_002, name: 'Nothing yet', description: null, creator: editor, isPrivate: false, songIds: [] },
    {
      id: 700_100_003,
      name: '只给自己听',
      description: null,
      creator: listener,
      isPrivate: true,
      songIds: allSongIds.slice(0, 5),
    },
  ];
}

function chart(id: number, name: string, order: (a: Song, b: Song) => number): NeteasePlaylist {
  const songIds = songs.toSorted(order).map((song) => song.netease.id);
  return { id, name, description: null, creator: service, isPrivate: false, songIds };
}
