import { Logger } from '../../core/logging/logger';
import { textAt } from '../common/answer-reader';
import { parseVideoId } from '../common/video-id';
import {
  RequestFailedException,
  StreamRefusedException,
  VideoUnavailableException,
} from '../exceptions/harvest-exception';
import { readHlsPlaylist } from '../reverse_engineering/hls-playlist';
import { readExpiresInMs, readStreams, requirePlayable } from '../reverse_engineering/player-answer';
import type { YoutubeApi } from '../reverse_engineering/youtube-api';
import { defaultStreamClients, YoutubeApiClient } from '../reverse_engineering/youtube-config';
import type { HlsStreamInfo, StreamInfo } from './stream-info';
import { StreamManifest } from './stream-manifest';

const log = new Logger('StreamClient');

export class StreamClient {
  readonly #api: YoutubeApi;

  constructor(api: YoutubeApi) {
    this.#api = api;
  }

  /** The streams that any of the clients gets. One that gets none, or whose streams are refused, is passed over. */
  async getManifest(idOrUrl: string, clients?: readonly YoutubeApiClient[]): Promise<StreamManifest> {
    const videoId = parseVideoId(idOrUrl);
    if (clients) return this.#merge(videoId, clients);
    try {
      return await this.#merge(videoId, defaultStreamClients);
    } catch {
      return this.#merge(videoId, [YoutubeApiClient.tv]);
    }
  }

  async #merge(videoId: string, clients: readonly YoutubeApiClient[]): Promise<StreamManifest> {
    const results = await Promise.allSettled(clients.map((client) => this.#streamsFor(videoId, client)));
    const streams = new Map<string, StreamInfo>();
    let failure: unknown = new VideoUnavailableException(`Video "${videoId}" has no available streams`);
    for (const [index, result] of results.entries()) {
      if (result.status === 'rejected') {
        failure = result.reason;
        log.warning(`${clients[index]?.name} gets no streams: ${failure}`);
      } else {
        for (const stream of result.value) if (!streams.has(keyOf(stream))) streams.set(keyOf(stream), stream);
      }
    }
    if (streams.size === 0) throw failure;
    return new StreamManifest([...streams.values()]);
  }

  async #streamsFor(videoId: string, client: YoutubeApiClient): Promise<StreamInfo[]> {
    const answer = await this.#api.player(videoId, client);
    requirePlayable(videoId, answer);
    const streams = [...readStreams(answer), ...(await this.#hlsStreams(answer))];
    const [first] = streams;
    if (!first) throw new VideoUnavailableException(`Video "${videoId}" does not contain any playable streams.`);
    await this.#check(videoId, first);
    return streams;
  }

  /** Some clients get addresses that the servers then refuse. */
  async #check(videoId: string, { url, itag }: StreamInfo): Promise<void> {
    try {
      await this.#api.checkStream(url);
    } catch (error) {
      const status = error instanceof RequestFailedException ? error.failure.status : null;
      throw status === null ? error : new StreamRefusedException(videoId, status, itag);
    }
  }

  async #hlsStreams(answer: unknown): Promise<HlsStreamInfo[]> {
    const url = textAt(answer, 'streamingData', 'hlsManifestUrl');
    if (url === null) return [];
    try {
      return readHlsPlaylist(await this.#api.streamPlaylist(url), readExpiresInMs(answer));
    } catch (error) {
      log.warning(`The HLS playlist can't be read: ${error}`);
      return [];
    }
  }
}

function keyOf(stream: StreamInfo): string {
  const track = stream.kind === 'audioOnly' ? stream.audioTrack?.id : undefined;
  return [stream.kind, stream.itag, track].join();
}
