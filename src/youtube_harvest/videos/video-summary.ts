import { parseDuration } from '../../core/formatting/duration';
import { at, textAt } from '../common/answer-reader';
import { parseCount } from '../common/parse-count';

/** A video as lists show it. */
export interface VideoSummary {
  readonly id: string;
  readonly title: string;
  readonly author: string | null;
  readonly channelId: string | null;
  /** Null for broadcasts. */
  readonly durationMs: number | null;
  readonly viewCount: number | null;
  readonly isPlayable: boolean;
}

/** Search results, playlists and Mixes each have a renderer of their own; what they share is alike. */
export function readVideoSummary(renderer: unknown): VideoSummary | null {
  const id = textAt(renderer, 'videoId');
  const title = textAt(renderer, 'title');
  if (id === null || title === null) return null;
  const byline = at(renderer, 'ownerText') ?? at(renderer, 'shortBylineText') ?? at(renderer, 'longBylineText');
  return {
    id,
    title,
    author: textAt(byline),
    channelId: textAt(byline, 'runs', 0, 'navigationEndpoint', 'browseEndpoint', 'browseId'),
    durationMs: parseDuration(textAt(renderer, 'lengthText') ?? '') || null,
    viewCount: parseCount(textAt(renderer, 'viewCountText')),
    isPlayable: at(renderer, 'isPlayable') !== false,
  };
}
