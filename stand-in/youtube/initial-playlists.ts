import { MUSIC_CHART_PLAYLIST_ID } from '../../src/youtube_harvest/reverse_engineering/youtube-config';
import { account, curator, isPrivate, videos } from './youtube-videos';

export interface YoutubePlaylist {
  readonly id: string;
  title: string;
  description: string;
  readonly owner: string;
  isPrivate: boolean;
  videoIds: string[];
}

const allIds = videos.map(({ id }) => id);

export function initialYoutubePlaylists(): YoutubePlaylist[] {
  return [
    {
      id: 'PLqor-songs-for-the-night-ferry',
      title: 'Songs for the Night Ferry',
      description: 'From the last boat to the first light.',
      owner: curator,
      isPrivate: false,
      videoIds: [...allIds],
    },
    {
      id: MUSIC_CHART_PLAYLIST_ID,
      title: 'Top Music Videos',
      description: '',
      owner: 'YouTube',
      isPrivate: false,
      videoIds: videos
        .filter((video) => !isPrivate(video))
        .toSorted((a, b) => b.song.playCount - a.song.playCount)
        .map(({ id }) => id),
    },
    {
      // An editorial playlist of the site. Its ID begins like that of an endless Mix, but the playlist ends.
      id: 'RDCLAK5uy_qor-quiet-harbour',
      title: 'Quiet Harbour',
      description: '',
      owner: 'YouTube',
      isPrivate: false,
      videoIds: allIds.slice(0, 4),
    },
    { id: 'PLqor-nothing-yet', title: 'Nothing yet', description: '', owner: account, isPrivate: false, videoIds: [] },
    {
      id: 'PLqor-for-my-ears-only',
      title: 'For my ears only',
      description: '',
      owner: account,
      isPrivate: true,
      videoIds: allIds.slice(0, 5),
    },
  ];
}
