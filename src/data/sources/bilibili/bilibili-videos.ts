import * as v from 'valibot';
import { parseDuration } from '../../../core/formatting/duration';
import { Track } from '../../models/track';
import { VideoPage } from '../../models/video-detail';
import { count, text } from '../answer-fields';
import type { RequestHeaders } from '../capabilities';
import { listOf } from '../check-answer';
import type { BilibiliApi } from './bilibili-api';
import { html, imageAddress, user } from './bilibili-fields';

export const searchSchema = v.object({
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
});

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
      }),
    ),
    v.minLength(1),
  ),
});

export function rankedTracks({ list }: v.InferOutput<typeof rankingSchema>): Track[] {
  return list.map(
    ({ bvid, aid, title, pic, owner, stat, duration }) =>
      new Track({
        sourceId: bvid,
        sourceType: 'bilibili',
        title,
        artist: owner.name,
        ownerId: owner.mid,
        durationMs: duration * 1000,
        thumbnailUrl: pic,
        viewCount: stat.view,
        bilibiliAid: aid,
      }),
  );
}

const videoSchema = v.object({
  aid: v.number(),
  cid: v.number(),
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
  pages: v.nullish(v.array(v.object({ cid: v.number(), page: v.number(), part: text, duration: count })), []),
});

export type BilibiliVideo = v.InferOutput<typeof videoSchema>;

export function fetchVideo(
  api: BilibiliApi,
  bvid: string,
  authHeaders?: RequestHeaders | null,
): Promise<BilibiliVideo> {
  return api.get(videoSchema, '/x/web-interface/view', { bvid }, authHeaders);
}

export function partsOf({ pages }: BilibiliVideo): VideoPage[] {
  return pages.map((page) => new VideoPage(page)).sort((a, b) => a.page - b.page);
}
