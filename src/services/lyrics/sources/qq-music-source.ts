import * as v from 'valibot';
import { HttpClient } from '../../../core/http/http-client';
import { HttpClientError } from '../../../core/http/http-client-error';
import { Logger } from '../../../core/logging/logger';
import type { Http } from '../../../platform/http';
import { LyricsResult } from '../lyrics-result';
import { LyricsSourceException } from './lyrics-source-exception';
import { decodeQQMusicText } from './qq-music-text';
import { resultsWithLyrics } from './results-with-lyrics';

const log = new Logger('QQMusicSource');

const ENDPOINT = 'https://u.y.qq.com/cgi-bin/musicu.fcg';
const HEADERS = {
  'user-agent': 'Mozilla/5.0 (Windows NT 10.0; Win64; x64; rv:109.0) Gecko/20100101 Firefox/115.0',
  accept: 'application/json, text/plain, */*',
  'accept-language': 'zh-CN,zh;q=0.8,en-US;q=0.3,en;q=0.2',
};
const CLIENT = { ct: '19', cv: '1859', uin: '0' };
/** Comes with empty lists, as if nothing had been found. */
const LOGIN_WANTED = 2001;

const envelope = v.object({
  req: v.nullish(v.object({ code: v.optional(v.unknown()), data: v.optional(v.unknown()) }), {}),
});
const text = v.nullish(v.string());

const named = v.object({ name: v.nullish(v.string(), '') });

/** NetEase and QQ Music name a song's artists and album alike. */
const artistNames = v.pipe(
  v.nullish(v.array(named), []),
  v.transform((artists) => artists.flatMap(({ name }) => name || []).join(', ')),
);

const albumName = v.pipe(
  v.nullish(named, {}),
  v.transform(({ name }) => name),
);

const song = v.pipe(
  v.object({
    mid: text,
    songmid: text,
    name: text,
    songname: text,
    singer: artistNames,
    album: albumName,
    interval: v.nullish(v.number(), 0),
  }),
  v.transform((fields) => ({
    id: fields.mid ?? fields.songmid ?? '',
    trackName: fields.name ?? fields.songname ?? '',
    artistName: fields.singer,
    albumName: fields.album,
    duration: Math.trunc(fields.interval),
  })),
);
type QQMusicSong = v.InferOutput<typeof song>;

const songList = v.nullish(v.object({ list: v.nullish(v.array(song)) }));
const searchData = v.nullish(v.object({ body: v.nullish(v.object({ song: songList })) }));
const lyricsData = v.nullish(v.object({ lyric: text, trans: text }));

class QQMusicException extends LyricsSourceException {
  override readonly name = 'QQMusicException';
}

/** QQ Music as a source of lyrics. It is asked without a login. */
export class QQMusicSource {
  readonly #client: HttpClient;

  constructor(http: Http) {
    this.#client = new HttpClient(http, { headers: HEADERS });
  }

  /** Only the songs that have lyrics. */
  async searchLyrics(query: string, limit = 10): Promise<LyricsResult[]> {
    if (query === '') return [];
    const resultFor = async (song: QQMusicSong) => {
      const lyrics = await this.getLyricsResult(song.id);
      return lyrics && { ...lyrics, ...song };
    };
    const results = await resultsWithLyrics(await this.#searchSongs(query, limit), resultFor, log);
    log.debug(`QQMusic searchLyrics: ${results.length} results with lyrics`);
    return results;
  }

  /** The texts without the song's names. Null when there are none; it fails when they can't be had. */
  async getLyricsResult(mid: string): Promise<LyricsResult | null> {
    log.debug(`Fetching QQMusic lyrics for ${mid}`);
    const param = { songMID: mid, songID: 0, trans: 1 };
    const { data } = await this.#call('GetPlayLyricInfo', 'music.musichallSong.PlayLyricInfo', param);
    const texts = v.parse(lyricsData, data);
    if (!texts) log.warning('QQMusic lyrics API returned no lyric data');
    const syncedLyrics = decodeQQMusicText(texts?.lyric ?? '');
    if (!syncedLyrics?.trim()) return null;
    const translatedLyrics = decodeQQMusicText(texts?.trans ?? '');
    return LyricsResult.of({ id: mid, source: 'qqmusic', syncedLyrics, translatedLyrics });
  }

  async #searchSongs(query: string, limit: number): Promise<QQMusicSong[]> {
    log.debug(`Searching songs: "${query}", limit ${limit}`);
    const param = { grp: 1, num_per_page: limit, page_num: 1, query, search_type: 0 };
    const { code, data } = await this.#call('DoSearchForQQMusicDesktop', 'music.search.SearchCgiService', param);
    if (code === LOGIN_WANTED) throw new QQMusicException(`Search wants a login (code ${code})`);
    const songs = v.parse(searchData, data)?.body?.song?.list ?? [];
    log.debug(`Found ${songs.length} songs`);
    return songs;
  }

  async #call(method: string, module: string, param: object) {
    const request = JSON.stringify({ comm: CLIENT, req: { method, module, param } });
    const { body } = await this.#client.post(ENDPOINT, request, 'application/json;charset=utf-8').catch(fail);
    return v.parse(envelope, JSON.parse(body)).req;
  }
}

function fail(error: unknown): never {
  if (!(error instanceof HttpClientError)) throw error;
  const exception = new QQMusicException(error);
  log.error(`QQMusic API error: ${exception.statusCode} ${exception.message}`);
  throw exception;
}
