import { type Song, songs } from '../music/songs';
import type { Route, StandInRequest, StandInResponse } from '../route';

const QQ_MUSIC_PLAYLIST = '7700100001';
/** Without a name; its only song names no singer. */
const UNNAMED_QQ_MUSIC_PLAYLIST = '7700100002';
/** Refused to visitors, as even some public ones are. */
const REFUSED_QQ_MUSIC_PLAYLIST = '7700100003';
const SPOTIFY_PLAYLIST = 'qorPlaylist00000000001';
/** One of its songs is on no other service. */
const RARE_SPOTIFY_PLAYLIST = 'qorPlaylist00000000010';
const EMPTY_SPOTIFY_PLAYLIST = 'qorPlaylist00000000002';

export const spotifyPlaylistLink = `https://open.spotify.com/playlist/${SPOTIFY_PLAYLIST}`;

/** What short links open that don't redirect, by the end of their path. Each page names in another way where it leads. */
const spotifySharePages: Readonly<Record<string, string>> = {
  'og-url': `<meta property="og:title" content="Last Boat Home"/><meta property="og:url" content="${spotifyPlaylistLink}?si=5d1c"/>`,
  canonical: `<meta property="og:url" content="https://open.spotify.com/s/canonical"/><link rel="canonical" href="${spotifyPlaylistLink}"/>`,
  refresh: `<meta http-equiv="refresh" content="0; url=${spotifyPlaylistLink}"/>`,
  script: `<script>window.top.location = ${JSON.stringify(spotifyPlaylistLink).replaceAll('/', '\\/')};</script>`,
  song: `<a href="${spotifyPlaylistLink}">More like this</a><link rel="canonical" href="https://open.spotify.com/track/qorSong000000000000001"/>`,
  profile: `<meta property="og:url" content="https://open.spotify.com/user/ylva"/><a href="${spotifyPlaylistLink}">Last Boat Home</a>`,
  nothing: '<p>This link has expired.</p>',
};

const rareSong = { uri: 'spotify:track:qorRare', title: 'Fjordlys', subtitle: 'Ylva', duration: 187_000 };

/** Playlists that other people share from QQ Music and Spotify. */
export const playlistLinkRoutes: readonly Route[] = [
  {
    method: 'GET',
    host: 'c.y.qq.com',
    path: '/qzone/fcg-bin/fcg_ucc_getcdinfo_byids_cp.fcg',
    answer: answerQQMusic,
  },
  { method: 'GET', host: 'open.spotify.com', path: '/embed/playlist/*', answer: answerSpotify },
  {
    method: 'GET',
    host: 'c6.y.qq.com',
    path: '/*',
    answer: () => redirect(`https://i.y.qq.com/n2/m/share/details/taoge.html?id=${QQ_MUSIC_PLAYLIST}&hosteuin=`),
  },
  {
    method: 'GET',
    host: 'spotify.link',
    path: '/*',
    answer: ({ path }) => redirect(`https://spotify.app.link${path}?_p=c3152a`),
  },
  { method: 'GET', host: 'spotify.app.link', path: '/*', answer: answerSpotifyShortLink },
  { method: 'GET', host: 'open.spotify.com', path: '/s/*', answer: answerSpotifyShortLink },
];

function answerQQMusic({ query, headers }: StandInRequest): StandInResponse {
  if (!headers.referer?.startsWith('https://y.qq.com/')) return { body: { code: -2, msg: 'invalid referer' } };
  if (query.get('disstid') === REFUSED_QQ_MUSIC_PLAYLIST) return { body: { code: 0, subcode: 4000, msg: 'privacy' } };
  const entries: Readonly<Record<string, object>> = {
    [QQ_MUSIC_PLAYLIST]: { dissname: '深夜渡轮', songnum: songs.length, songlist: songs.map(qqMusicSong) },
    [UNNAMED_QQ_MUSIC_PLAYLIST]: {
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
    [SPOTIFY_PLAYLIST]: { type: 'playlist', name: 'Last Boat Home', trackList: songs.map(spotifySong) },
    [RARE_SPOTIFY_PLAYLIST]: {
      type: 'playlist',
      name: 'Harbour Finds',
      trackList: [...songs.slice(0, 3).map(spotifySong), rareSong],
    },
    [EMPTY_SPOTIFY_PLAYLIST]: { type: 'playlist', name: 'Nothing yet', trackList: [] },
  };
  const entity = entities[path.split('/').at(-1) ?? ''];
  const pageProps = entity ? { state: { data: { entity } } } : { status: 404, title: 'Page not found' };
  const data = JSON.stringify({ props: { pageProps }, page: '/playlist/[id]' });
  return {
    headers: { 'content-type': 'text/html; charset=utf-8' },
    body: `<!DOCTYPE html><html><body><div id="__next"></div><script id="__NEXT_DATA__" type="application/json">${data}</script></body></html>`,
  };
}

function answerSpotifyShortLink({ path }: StandInRequest): StandInResponse {
  const code = path.split('/').at(-1) ?? '';
  if (code === 'elsewhere') return redirect(`https://example.com/playlist/${SPOTIFY_PLAYLIST}`);
  const page = spotifySharePages[code];
  if (!page) return redirect(`${spotifyPlaylistLink}?si=5d1c&nd=1`);
  return { headers: { 'content-type': 'text/html; charset=utf-8' }, body: `<!DOCTYPE html><html>${page}</html>` };
}

function spotifySong(song: Song): object {
  return {
    uri: `spotify:track:${song.spotify.id}`,
    title: song.title,
    subtitle: song.artists.join(',\u00a0'),
    duration: song.durationMs,
  };
}

function redirect(location: string): StandInResponse {
  return { status: 302, headers: { location } };
}
