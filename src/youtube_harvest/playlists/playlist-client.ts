import { at, findRenderer, isContinuation, listAt, readContinuationToken, textAt } from '../common/answer-reader';
import { PlaylistUnavailableException } from '../exceptions/harvest-exception';
import type { YoutubeApi } from '../reverse_engineering/youtube-api';
import { readVideoSummaries, type VideoSummary } from '../videos/video-summary';

export interface Playlist {
  readonly title: string;
  readonly description: string | null;
  readonly author: string | null;
  readonly channelId: string | null;
  readonly videos: readonly VideoSummary[];
  /** False when a page that the site had announced is missing. How many videos it states doesn't tell: it hides some. */
  readonly isWhole: boolean;
}

/** The next part of an endless playlist. */
export interface Mix {
  readonly title: string;
  readonly videos: readonly VideoSummary[];
}

export class PlaylistClient {
  readonly #api: YoutubeApi;

  constructor(api: YoutubeApi) {
    this.#api = api;
  }

  async get(playlistId: string): Promise<Playlist> {
    const answer = await this.#api.call('browse', { browseId: `VL${playlistId}` });
    const title = textAt(answer, 'metadata', 'playlistMetadataRenderer', 'title');
    if (title === null) throw new PlaylistUnavailableException(playlistId);
    // The site puts what it tells about the playlist beside the list or above it.
    const owner = findRenderer(at(answer, 'sidebar'), 'videoOwnerRenderer');
    const byline = at(answer, 'header', 'playlistHeaderRenderer', 'ownerText');
    return {
      title,
      description: textAt(answer, 'metadata', 'playlistMetadataRenderer', 'description'),
      author: textAt(owner, 'title') ?? textAt(byline),
      channelId: textAt(findRenderer(owner ?? byline, 'browseEndpoint'), 'browseId'),
      ...(await this.#allVideos(readPlaylistItems(answer))),
    };
  }

  /** A Mix goes on from the video that plays. */
  async getMix(playlistId: string, videoId: string): Promise<Mix> {
    const answer = await this.#api.call('next', { playlistId, videoId });
    const playlist = at(answer, 'contents', 'twoColumnWatchNextResults', 'playlist', 'playlist');
    const title = textAt(playlist, 'title');
    if (title === null) throw new PlaylistUnavailableException(playlistId);
    return { title, videos: readVideoSummaries(listAt(playlist, 'contents')) };
  }

  async #allVideos(firstPage: readonly unknown[]): Promise<Pick<Playlist, 'videos' | 'isWhole'>> {
    const videos: VideoSummary[] = [];
    let items = firstPage;
    for (;;) {
      videos.push(...readVideoSummaries(items));
      const token = readContinuationToken(items);
      if (token === null) return { videos, isWhole: !items.some(isContinuation) };
      items = readPlaylistItems(await this.#api.call('browse', { continuation: token }));
      if (items.length === 0) return { videos, isWhole: false };
    }
  }
}

/** What a page of a playlist lists, be it the first or a later one. */
export function readPlaylistItems(answer: unknown): readonly unknown[] {
  const appended = listAt(answer, 'onResponseReceivedActions', 0, 'appendContinuationItemsAction', 'continuationItems');
  if (appended.length > 0) return appended;
  const tab = at(answer, 'contents', 'twoColumnBrowseResultsRenderer', 'tabs', 0, 'tabRenderer', 'content');
  const list = findRenderer(tab, 'playlistVideoListRenderer') ?? findRenderer(tab, 'itemSectionRenderer');
  return listAt(list, 'contents');
}
