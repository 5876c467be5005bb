import * as v from 'valibot';
import { parseDuration } from '../../../core/formatting/duration';
import { Track } from '../../models/track';
import { VideoPage } from '../../models/video-detail';
import { count, text } from '../answer-fields';
import type { AudioStreamRequest, RequestHeaders } from '../capabilities';
import { listOf } from '../check-answer';
import { BilibiliApiException } from '../source-api-exception';
import type { BilibiliApi } from './bilibili-api';
import { html, imageAddress, user } from './bilibili-fields';
import { UNAVAILABLE } from './bilibili-request';
import type { RefusalLadder } from './refusal-ladder';

/** Where nothing is found, there may be no object at all. */
export const searchSchema = v.nullish(
  v.object({
    numResults: count,
    result: v.nullish(
      listOf(
        v.object({
          /** What is found beside videos has none. */
          bvid: v.pipe(v.string(), v.nonEmpty()),
          aid: count,
          title: html,
          author: html,
          mid: count,
          pic: imageAddress,
          play: count,
          duration: v.pipe(text, v.transform(parseDuration)),
        }),
      ),
      [],
    ),
  }),
  {},
);

export function searchedTracks({ result }: v.InferOutput<typeof searchSchema>): Track[] {
  return result.map(
    (video) =>
      new Track({
        sourceId: video.bvid,
        sourceType: 'bilibili',
        title: video.title,
        artist: video.author,
        ownerId: video.mid,
        durationMs: video.duration,
        thumbnailUrl: video.pic,
        viewCount: video.play,
        bilibiliAid: video.aid,
      }),
  );
}

export const rankingSchema = v.object({
  list: v.pipe(
    listOf(
      v.object({
        bvid: v.string(),
        aid: v.number(),
        title: v.string(),
        pic: imageAddress,
        owner: user,
        stat: v.nullish(v.object({ view: count }), {}),
        /** Seconds. */
        duration: count,
        /** The number of its parts. */
        videos: v.nullish(v.number(), null),
      }),
    ),
    v.minLength(1),
  ),
});

export function rankedTracks({ list }: v.InferOutput<typeof rankingSchema>): Track[] {
  return list.map(
    ({ bvid, aid, title, pic, owner, stat, duration, videos }) =>
      new Track({
        sourceId: bvid,
        sourceType: 'bilibili',
        title,
        artist: owner.name,
        ownerId: owner.mid,
        durationMs: duration * 1000,
        thumbnailUrl: pic,
        viewCount: stat.view,
        pageCount: videos,
        bilibiliAid: aid,
      }),
  );
}

const videoSchema = v.object({
  aid: v.number(),
  title: text,
  desc: text,
  pic: imageAddress,
  /** Unix seconds. */
  pubdate: count,
  /** Seconds, of all parts together. */
  duration: count,
  owner: user,
  stat: v.nullish(
    v.object({
      view: count,
      danmaku: count,
      reply: count,
      favorite: count,
      coin: count,
      share: count,
      like: count,
    }),
    {},
  ),
});

/** The first path is closed to visitors from outside mainland China. */
export function fetchVideo(
  ladder: RefusalLadder,
  bvid: string,
  authHeaders?: RequestHeaders | null,
): Promise<v.InferOutput<typeof videoSchema>> {
  return ladder.ask(
    [
      (api, login) => api.get(videoSchema, '/x/web-interface/view', { bvid }, login),
      (api, login) => api.getSigned(videoSchema, '/x/web-interface/wbi/view', { bvid }, login),
    ],
    { authHeaders },
  );
}

const partsSchema = v.nullish(
  v.array(v.object({ cid: v.number(), page: v.number(), part: text, duration: count })),
  [],
);

/** From a path that answers also those who are refused the details. */
export async function fetchParts(
  api: BilibiliApi,
  bvid: string,
  authHeaders?: RequestHeaders | null,
): Promise<VideoPage[]> {
  const parts = await api.get(partsSchema, '/x/player/pagelist', { bvid }, authHeaders);
  return parts.map((part) => new VideoPage(part)).sort((a, b) => a.page - b.page);
}

/** The id of a part; without a number, of the first. */
export async function fetchCid(
  api: BilibiliApi,
  { id, pageNum, authHeaders }: Pick<AudioStreamRequest, 'id' | 'pageNum' | 'authHeaders'>,
): Promise<number> {
  const parts = await fetchParts(api, id, authHeaders);
  const part = pageNum ? parts.find(({ page }) => page === pageNum) : parts[0];
  if (!part) throw new BilibiliApiException(UNAVAILABLE, 'Video unavailable');
  return part.cid;
}
