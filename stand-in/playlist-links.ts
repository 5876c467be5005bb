import type { Route, StandInRequest, StandInResponse } from './route';
import { type Song, songs } from './songs';

const qqMusicPlaylist = '7700100001';
/** Without a name; its only song names no singer. */
const unnamedQQMusicPlaylist = '7700100002';
const spotifyPlaylist = 'qorPlaylist00000000001';
const emptySpotifyPlaylist = 'qorPlaylist00000000002';

/** Playlists that other people share from QQ Music and Spotify. */
export const playlistLinkRoutes: readonly Route[] = [
  {
    method: 'GET',
    host: 'c.y.qq.com',
    path: '/qzone/fcg-bin/fcg_ucc_getcdinfo_byids_cp.fcg',
    answer: answerQQMusic,
  },
  { method: 'GET', host: 'open.spotify.com', path: '/embed/playlist/*', answer: answerSpotify },
  redirect('c6.y.qq.com', '/*', `https://i.y.qq.com/n2/m/share/details/taoge.html?id=${qqMusicPlaylist}&hosteuin=`),
  redirect('spotify.link', '/elsewhere', `https://example.com/playlist/${spotifyPlaylist}`),
  redirect('spotify.link', '/*', `https://open.spotify.com/playlist/${spotifyPlaylist}?si=5d1c&nd=1`),
];

function answerQQMusic({ query, headers }: StandInRequest): StandInResponse {
  if (!headers.referer?.startsWith('https://y.qq.com/')) return { body: { code: -2, msg: 'invalid referer' } };
  const entries: Readonly<Record<string, object>> = {
    [qqMusicPlaylist]: { dissname: '深夜渡轮', songnum: songs.length, songlist: songs.map(qqMusicSong) },
    [unnamedQQMusicPlaylist]: {
      dissname: '',
      songnum: 1,
      songlist: songs.slice(0, 1).map((song) => ({ ...qqMusicSong(song), singer: [] })),
    },
  };
  const playlist = entries[query.get('disstid') ?? ''];
  return { body: { code: 0, subcode: 0, cdlist: playlist ? [playlist] : [] } };
}

function qqMusicSong(song: Song): object {
  return {
    songmid: song.qqMusic.mid,
    songname: song.title,
    singer: song.artists.map((name) => ({ name })),
    interval: song.durationMs / 1000,
  };
}

function answerSpotify({ path }: StandInRequest): StandInResponse {
  const entities: Readonly<Record<string, object>> = {
    [spotifyPlaylist]: { type: 'playlist', name: 'Last Boat Home', trackList: songs.map(spotifySong) },
    [emptySpotifyPlaylist]: { type: 'playlist', name: 'Nothing yet', trackList: [] },
  };
  const entity = entities[path.split('/').at(-1) ?? ''];
  const pageProps = entity ? { state: { data: { entity } } } : { status: 404, title: 'Page not found' };
  const data = JSON.stringify({ props: { pageProps }, page: '/playlist/[id]' });
  return {
    headers: { 'content-type': 'text/html; charset=utf-8' },
    body: `<!DOCTYPE html><html><body><div id="__next"></div><script id="__NEXT_DATA__" type="application/json">${data}</script></body></html>`,
  };
}

function spotifySong(song: Song): object {
  return {
    uri: `spotify:track:${song.spotify.id}`,
    title: song.title,
    subtitle: song.artists.join(',\u00a0'),
    duration: song.durationMs,
  };
}

function redirect(host: string, path: string, location: string): Route {
  return { method: 'GET', host, path, answer: () => ({ status: 302, headers: { location } }) };
}
