import type { SourceErrorKind } from '../../../core/errors/source-failure';
import { Logger } from '../../../core/logging/logger';
import { StreamRefusedException, VisitorRefusedException } from '../../../youtube_harvest/exceptions/harvest-exception';
import { streamClients, type YoutubeApiClient } from '../../../youtube_harvest/reverse_engineering/youtube-config';
import type { StreamClient } from '../../../youtube_harvest/videos/stream-client';
import type { StreamInfo } from '../../../youtube_harvest/videos/stream-info';
import { StreamManifest } from '../../../youtube_harvest/videos/stream-manifest';
import type { StreamOffer } from '../../../youtube_harvest/videos/stream-offer';
import type { StreamType } from '../../models/settings';
import type { AudioStreamRequest, AudioStreamResult } from '../capabilities';
import { asYouTubeFailure, noStream } from './youtube-failure';
import { chooseStream } from './youtube-stream-choice';

const log = new Logger('YouTubeSource');

/** All clients ask the same servers, so that the others would fail as well. */
const failuresForAll: readonly SourceErrorKind[] = ['network', 'timeout', 'rateLimited'];

/**
 * Finds what to play of a video. All failures are a `YouTubeApiException`. A login is of no use here: only browsers
 * take one, and their streams need the site's script.
 */
export class YouTubeStreams {
  readonly #client: StreamClient;
  /** Those that were refused twice in a row. Until an address passes, the next refusal is no accident. */
  readonly #refused = new Set<YoutubeApiClient>();

  constructor(client: StreamClient) {
    this.#client = client;
  }

  find(request: AudioStreamRequest): Promise<AudioStreamResult> {
    return this.#findFirst(request.config.streamPriority, request, null);
  }

  /** What failed may be every address of a client, so that the other client is asked first. */
  async findOther(request: AudioStreamRequest, failedUrl: string): Promise<AudioStreamResult | null> {
    const isSuspect = (type: StreamType) => streamClients[type].name === urlField(failedUrl, 'c');
    const types = request.config.streamPriority.toSorted((a, b) => Number(isSuspect(a)) - Number(isSuspect(b)));
    try {
      return await this.#findFirst(types, request, failedUrl);
    } catch (error) {
      if (asYouTubeFailure(error).kind === 'unavailable') return null;
      throw error;
    }
  }

  /** A stream of the first type that there is one of. Each client is asked when its turn comes, and then no more. */
  async #findFirst(
    types: readonly StreamType[],
    { id, config }: AudioStreamRequest,
    failedUrl: string | null,
  ): Promise<AudioStreamResult> {
    const offers = new Map<YoutubeApiClient, Promise<StreamOffer>>();
    const ask = (client: YoutubeApiClient) => {
      const offer = this.#client.getOffer(id, client);
      offers.set(client, offer);
      return offer;
    };
    let failure = noStream();
    for (const type of types) {
      const client = streamClients[type];
      const offer = offers.get(client) ?? ask(client);
      try {
        const streams = await (type === 'hls' ? (await offer).hls() : this.#files(client, offer, ask));
        const others = streams.filter(({ url }) => failedUrl === null || !isSameStream(url, failedUrl));
        const stream = chooseStream(new StreamManifest(others), type, config);
        if (stream) return stream;
      } catch (error) {
        log.warning(`${client.name} gets no ${type} stream: ${error}`);
        const reason = asYouTubeFailure(error);
        const isRefusal = error instanceof VisitorRefusedException;
        if (failuresForAll.includes(reason.kind) && !isRefusal) throw reason;
        // What one client hears about the video tells more than that another got nothing. But what is "unplayable" for
        // one may play for the other, which the site has not heard.
        const isUnheard = isRefusal || reason.isOutage;
        if (failure.code === 'no_stream' || (failure.code === 'unplayable' && isUnheard)) failure = reason;
      }
    }
    throw failure;
  }

  /** Asks anew, once, where the address is refused: that befalls a fresh one now and then, and the next one plays. */
  async #files(
    client: YoutubeApiClient,
    offer: Promise<StreamOffer>,
    ask: (client: YoutubeApiClient) => Promise<StreamOffer>,
    isAnew = false,
  ): Promise<StreamInfo[]> {
    try {
      const streams = await (await offer).files();
      this.#refused.delete(client);
      return streams;
    } catch (error) {
      const isRefused = error instanceof StreamRefusedException && error.status === 403;
      if (isRefused && isAnew) this.#refused.add(client);
      if (!isRefused || isAnew || this.#refused.has(client)) throw error;
      return this.#files(client, ask(client), ask, true);
    }
  }
}

/** Addresses change with every request, so that a stream is known by its format and client. */
function isSameStream(url: string, otherUrl: string): boolean {
  return ['itag', 'c'].every((name) => urlField(url, name) === urlField(otherUrl, name));
}

/** Streams have fields in the query of their address, HLS playlists in its path. */
function urlField(url: string, name: string): string | undefined {
  return new RegExp(`[?&/]${name}[=/]([^&/]+)`).exec(url)?.[1];
}
