import * as v from 'valibot';
import type { Clock } from '../../../platform/clock';
import { VideoPage } from '../../models/video-detail';
import { count, text } from '../answer-fields';
import type { RequestHeaders } from '../capabilities';
import { BilibiliApiException } from '../source-api-exception';
import type { BilibiliApi } from './bilibili-api';
import { UNAVAILABLE } from './bilibili-request';

const KEPT_MS = 10_000;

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
export function cidOf(parts: readonly VideoPage[], pageNum?: number | null): number {
  const part = pageNum ? parts.find(({ page }) => page === pageNum) : parts[0];
  if (!part) throw new BilibiliApiException(UNAVAILABLE, 'Video unavailable');
  return part.cid;
}

/** Keeps the latest parts for a moment: a search result that is pressed asks for them, and so does its player. */
export class LatestParts {
  readonly #clock: Clock;
  #latest: { readonly key: string; readonly parts: Promise<VideoPage[]>; readonly untilMs: number } | null = null;

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  /** Those that were asked for with the same login. Where that failed, it is asked for anew. */
  async fetch(api: BilibiliApi, bvid: string, authHeaders?: RequestHeaders | null): Promise<VideoPage[]> {
    const key = JSON.stringify([bvid, authHeaders]);
    const nowMs = this.#clock.elapsedMs();
    const latest = this.#latest;
    const known = latest?.key === key && nowMs < latest.untilMs ? await latest.parts.catch(() => null) : null;
    if (known) return known;
    const parts = fetchParts(api, bvid, authHeaders);
    this.#latest = { key, parts, untilMs: nowMs + KEPT_MS };
    return parts;
  }
}
