import type { SearchClient, VideoSearchOrder, VideoSearchPage } from '../../../youtube_harvest/search/search-client';
import type { VideoSummary } from '../../../youtube_harvest/videos/video-summary';
import type { SearchOrder, SearchResult } from '../capabilities';
import { toTrack } from './youtube-tracks';

const siteOrders: Readonly<Record<SearchOrder, VideoSearchOrder>> = {
  relevance: 'relevance',
  playCount: 'viewCount',
  publishDate: 'uploadDate',
};
const maximumLists = 8;

/** What a search has found so far, and how to find more. */
interface FoundVideos {
  /** By id, as the site repeats some. */
  readonly videos: Map<string, VideoSummary>;
  readonly estimatedCount: number;
  nextToken: string | null;
}

/** Numbered pages of searches, which the site itself only continues from one to the next. */
export class YouTubeSearch {
  readonly #client: SearchClient;
  /** The latest searches, the newest last. */
  readonly #lists = new Map<string, FoundVideos>();

  constructor(client: SearchClient) {
    this.#client = client;
  }

  async getPage(query: string, page: number, pageSize: number, order: SearchOrder): Promise<SearchResult> {
    const key = `${order} ${query}`;
    const kept = page > 1 ? this.#lists.get(key) : undefined;
    const found = kept ?? startList(await this.#client.getVideos(query, siteOrders[order]));
    this.#keep(key, found);
    const end = page * pageSize;
    while (found.videos.size < end && found.nextToken !== null) {
      addPage(found, await this.#client.getMore(found.nextToken));
    }
    const { size } = found.videos;
    return {
      tracks: [...found.videos.values()].slice(end - pageSize, end).map(toTrack),
      totalCount: found.nextToken === null ? size : Math.max(size, found.estimatedCount),
      page,
      pageSize,
      hasMore: size > end || found.nextToken !== null,
    };
  }

  #keep(key: string, found: FoundVideos): void {
    this.#lists.delete(key);
    this.#lists.set(key, found);
    const [oldest] = this.#lists.keys();
    if (this.#lists.size > maximumLists && oldest !== undefined) this.#lists.delete(oldest);
  }
}

function startList(firstPage: VideoSearchPage): FoundVideos {
  const found = { videos: new Map(), estimatedCount: firstPage.estimatedCount ?? 0, nextToken: null };
  addPage(found, firstPage);
  return found;
}

function addPage(found: FoundVideos, { videos, nextToken }: VideoSearchPage): void {
  for (const video of videos) found.videos.set(video.id, video);
  found.nextToken = nextToken;
}
