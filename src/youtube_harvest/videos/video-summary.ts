import { parseDuration } from '../../core/formatting/duration';
import { at, findRenderer, readMetadataTexts, textAt } from '../common/answer-reader';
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

/** The entries of searches, playlists and Mixes. What they share is alike. */
const videoRenderers = ['videoRenderer', 'playlistVideoRenderer', 'playlistPanelVideoRenderer'] as const;

/** The videos of a list. Between them may stand advertisements, channels, shelves of short videos and notices. */
export function readVideoSummaries(items: readonly unknown[]): VideoSummary[] {
  return items.flatMap((item) => {
    const renderer = videoRenderers.map((name) => at(item, name)).find((found) => found !== undefined);
    return (renderer ? readRenderer(renderer) : readLockup(at(item, 'lockupViewModel'))) ?? [];
  });
}

function readRenderer(renderer: unknown): VideoSummary | null {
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
    viewCount: readViewCount([textAt(renderer, 'viewCountText'), textAt(renderer, 'videoInfo')]),
    isPlayable: at(renderer, 'isPlayable') !== false,
  };
}

/** The form into which the site is turning one list after the other. */
function readLockup(lockup: unknown): VideoSummary | null {
  const details = at(lockup, 'metadata', 'lockupMetadataViewModel');
  const id = textAt(lockup, 'contentId');
  const title = textAt(details, 'title');
  if (id === null || title === null || at(lockup, 'contentType') !== 'LOCKUP_CONTENT_TYPE_VIDEO') return null;
  const [author = null, ...facts] = readMetadataTexts(details);
  return {
    id,
    title,
    author,
    channelId: textAt(findRenderer(details, 'browseEndpoint'), 'browseId'),
    durationMs:
      parseDuration(textAt(findRenderer(at(lockup, 'contentImage'), 'thumbnailBadgeViewModel'), 'text') ?? '') || null,
    viewCount: readViewCount(facts),
    // Nothing but its title is left of a video that is gone.
    isPlayable: author !== null,
  };
}

/** From "1,234 views" or "1.2M views • 3 years ago"; of a broadcast the site tells only who is watching. */
function readViewCount(texts: readonly (string | null)[]): number | null {
  return parseCount(texts.find((text) => /\bviews?\b/.test(text ?? '')) ?? null);
}
