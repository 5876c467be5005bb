import type { Http } from '../../../platform/http';
import { parseYoutubeLink, videoIdOfLink } from '../../../youtube_harvest/common/video-id';
import { RateLimitException, VideoUnplayableException } from '../../../youtube_harvest/exceptions/harvest-exception';
import { MUSIC_CHART_PLAYLIST_ID } from '../../../youtube_harvest/reverse_engineering/youtube-config';
import type { YoutubeWebClient } from '../../../youtube_harvest/reverse_engineering/youtube-web-client';
import { YoutubeHarvest } from '../../../youtube_harvest/youtube-harvest';
import type { Track } from '../../models/track';
import type { VideoDetail } from '../../models/video-detail';
import type {
  AudioStreamRequest,
  AudioStreamResult,
  AudioStreamSource,
  DynamicPlaylistSource,
  MixFetchResult,
  MixPlaylistInfo,
  PlaylistParseResult,
  PlaylistParsingSource,
  RankingRequest,
  RankingSource,
  RequestHeaders,
  SearchOptions,
  SearchResult,
  SearchSource,
  TrackDetailSource,
  TrackLinkSource,
} from '../capabilities';
import { RemotePlaylistIdParser } from '../remote-playlist-id-parser';
import { YouTubeApiException } from '../source-api-exception';
import { describeVideo } from './youtube-details';
import { asYouTubeFailure, playlistUnavailable, withYouTubeFailures } from './youtube-failure';
import { YouTubeSearch } from './youtube-search';
import { YouTubeStreams } from './youtube-streams';
import { playlistTracks, toTrack } from './youtube-tracks';

const { parseYoutubePlaylistId } = RemotePlaylistIdParser;

export class YouTubeSource
  implements
    SearchSource,
    AudioStreamSource,
    TrackDetailSource,
    PlaylistParsingSource,
    RankingSource,
    TrackLinkSource,
    DynamicPlaylistSource
{
  readonly sourceId = 'youtube';
  readonly sourceType = 'youtube';
  readonly defaultRankingRequest: RankingRequest = { chart: MUSIC_CHART_PLAYLIST_ID };
  readonly rankingLabel = 'YouTube music';
  readonly #http: Http;
  readonly #webClient: YoutubeWebClient;
  readonly #harvest: YoutubeHarvest;
  readonly #search: YouTubeSearch;
  readonly #streams: YouTubeStreams;

  constructor(http: Http, webClient: YoutubeWebClient) {
    this.#http = http;
    this.#webClient = webClient;
    this.#harvest = new YoutubeHarvest(http, {}, webClient);
    this.#search = new YouTubeSearch(this.#harvest.search);
    this.#streams = new YouTubeStreams(this.#harvest.videos.streams);
  }

  search(
    query: string,
    page: number,
    pageSize: number,
    { order = 'relevance' }: SearchOptions = {},
  ): Promise<SearchResult> {
    return withYouTubeFailures(() => this.#search.getPage(query, page, pageSize, order));
  }

  getAudioStream(request: AudioStreamRequest): Promise<AudioStreamResult> {
    return this.#streams.find(request);
  }

  getAlternativeAudioStream(request: AudioStreamRequest): Promise<AudioStreamResult | null> {
    return this.#streams.findOther(request, request.failedUrl ?? '');
  }

  async getVideoDetail(id: string, authHeaders?: RequestHeaders | null): Promise<VideoDetail> {
    try {
      return await describeVideo(this.#harvest, await this.#harvest.videos.get(id));
    } catch (error) {
      const failure = asYouTubeFailure(error);
      if (error instanceof RateLimitException) throw failure;
      if (!authHeaders) {
        if (failure.kind === 'rateLimited') throw failure;
        const code = error instanceof VideoUnplayableException ? 'unplayable' : 'error';
        throw new YouTubeApiException(code, failure.message);
      }
    }
    const harvest = this.#signedIn(authHeaders);
    return withYouTubeFailures(async () => describeVideo(harvest, await harvest.videos.getFromApi(id)));
  }

  isPlaylistUrl(link: string): boolean {
    return parseYoutubePlaylistId(link) !== null || parseYoutubeLink(link)?.pathname.startsWith('/playlist') === true;
  }

  parsePlaylist(link: string, authHeaders?: RequestHeaders | null, signal?: AbortSignal): Promise<PlaylistParseResult> {
    return withYouTubeFailures(async () => {
      const id = parseYoutubePlaylistId(link);
      if (!id) throw playlistUnavailable();
      await this.#webClient.update();
      const harvest = authHeaders ? this.#signedIn(authHeaders) : this.#harvest;
      const { author, channelId, videos, videoCount, ...playlist } = await harvest.playlists.get(id, 'listed', signal);
      const tracks = playlistTracks(videos);
      if (tracks.length === 0) throw playlistUnavailable();
      return { ...playlist, tracks, statedCount: videoCount, ownerName: author, ownerUserId: channelId };
    });
  }

  getRankingTracks({ chart }: RankingRequest): Promise<Track[]> {
    // Not awaited, because the home page is waiting for the chart. It is so short that outdated clients get all of it.
    void this.#webClient.update();
    return withYouTubeFailures(async () => playlistTracks((await this.#harvest.playlists.get(chart, 'hidden')).videos));
  }

  parseTrackId(link: string): string | null {
    return videoIdOfLink(link);
  }

  fetchMixTracks(request: { playlistId: string; currentVideoId: string }): Promise<MixFetchResult> {
    return withYouTubeFailures(async () => {
      const { title, videos } = await this.#harvest.playlists.getMix(request.playlistId, request.currentVideoId);
      return { title, tracks: videos.map(toTrack) };
    });
  }

  async getMixPlaylistInfo(link: string): Promise<MixPlaylistInfo> {
    const playlistId = parseYoutubePlaylistId(link);
    const seedVideoId = videoIdOfLink(link);
    if (!playlistId || !seedVideoId) {
      throw new YouTubeApiException('invalid_url', 'Cannot extract Mix playlist info from URL');
    }
    const { title, tracks } = await this.fetchMixTracks({ playlistId, currentVideoId: seedVideoId });
    return { title, playlistId, seedVideoId, coverUrl: tracks[0]?.thumbnailUrl };
  }

  #signedIn(authHeaders: RequestHeaders): YoutubeHarvest {
    return new YoutubeHarvest(this.#http, authHeaders, this.#webClient);
  }
}
