import * as v from 'valibot';
import { decodeEntities } from '../../../core/formatting/plain-text';
import { t } from '../../../i18n/texts';
import { listOf } from '../check-answer';
import { artistsOrUnknown, type ImportedPlaylist } from './playlist-import-source';
import { SharedPlaylistReader } from './shared-playlist-reader';

const PLAYLIST_ADDRESS = 'https://c.y.qq.com/qzone/fcg-bin/fcg_ucc_getcdinfo_byids_cp.fcg';

const jsonSchema = v.pipe(v.string(), v.parseJson());

const name = v.pipe(v.nullish(v.string(), ''), v.transform(decodeEntities));

/** Comes with the code of success, and even for some public playlists. */
const refusalSchema = v.object({ subcode: v.literal(4000) });

const answerSchema = v.object({
  cdlist: v.array(
    v.object({
      dissname: name,
      songlist: listOf(
        v.object({
          songmid: v.nullish(v.string()),
          songname: name,
          singer: v.nullish(v.array(v.object({ name })), []),
          /** Seconds. */
          interval: v.nullish(v.number()),
        }),
      ),
    }),
  ),
});

export class QQMusicPlaylistSource extends SharedPlaylistReader {
  override readonly source = 'qqMusic';
  protected override readonly hosts = {
    siteHosts: ['y.qq.com', 'i.y.qq.com', 'i2.y.qq.com'],
    shortLinkHosts: ['c6.y.qq.com'],
  };

  protected override playlistId(link: URL): string | null {
    // Pages for telephones have the id in their query.
    if (/\/(?:taoge|playlist)\.html$/.test(link.pathname)) return link.searchParams.get('id');
    return /\/playlist\/(\d+)/.exec(link.pathname)?.[1] ?? null;
  }

  protected override async readPlaylist(id: string): Promise<Pick<ImportedPlaylist, 'name' | 'tracks'>> {
    const query = { type: 1, json: 1, utf8: 1, onlysong: 0, disstid: id, format: 'json' };
    const headers = { referer: 'https://y.qq.com/' };
    const { body } = await this.ask(this.client.get(PLAYLIST_ADDRESS, { query, headers }));
    const answer = this.check(jsonSchema, body, t.importSource.invalidResponseFormat);
    if (v.is(refusalSchema, answer)) throw this.failure(t.importSource.playlistEmptyOrInaccessible);
    const [playlist] = this.check(answerSchema, answer, t.importSource.responseDataFormatError).cdlist;
    const songs = playlist?.songlist ?? [];
    return {
      name: playlist?.dissname ?? '',
      tracks: songs.map(({ songname, singer, interval, songmid }) => ({
        title: songname,
        artists: artistsOrUnknown(singer.map(({ name }) => name)),
        durationMs: interval ? interval * 1000 : null,
        sourceId: songmid || null,
        source: this.source,
      })),
    };
  }
}
