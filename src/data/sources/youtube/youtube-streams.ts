import type { SourceErrorKind } from '../../../core/errors/source-failure';
import { Logger } from '../../../core/logging/logger';
import { VisitorRefusedException } from '../../../youtube_harvest/exceptions/harvest-exception';
import { streamClients, type YoutubeApiClient } from '../../../youtube_harvest/reverse_engineering/youtube-config';
import type { StreamClient } from '../../../youtube_harvest/videos/stream-client';
import { StreamManifest } from '../../../youtube_harvest/videos/stream-manifest';
import type { StreamOffer } from '../../../youtube_harvest/videos/stream-offer';
import type { StreamType } from '../../models/settings';
import type { AudioStreamRequest, AudioStreamResult } from '../capabilities';
import { asYouTubeFailure, noStream, streamRefused } from './youtube-failure';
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
  /** Those whose addresses were refused twice in a row. Until one is served, the next refusal is no accident. */
  readonly #refused = new Set<StreamType>();

  constructor(client: StreamClient) {
    this.#client = client;
  }

  find(request: AudioStreamRequest): Promise<AudioStreamResult> {
    return this.#next(this.#streams(request.config.streamPriority, request, null));
  }

  /** What failed may be every address of a client, so that the other client is asked first. */
  async findOther(request: AudioStreamRequest, failedUrl: string): Promise<AudioStreamResult | null> {
    const isSuspect = (type: StreamType) => streamClients[type].name === urlField(failedUrl, 'c');
    const types = request.config.streamPriority.toSorted((a, b) => Number(isSuspect(a)) - Number(isSuspect(b)));
    try {
      return await this.#next(this.#streams(types, request, failedUrl));
    } catch (error) {
      if (asYouTubeFailure(error).kind === 'unavailable') return null;
      throw error;
    }
  }

  async #next(streams: AsyncGenerator<AudioStreamResult, void>): Promise<AudioStreamResult> {
    const { value: stream } = await streams.next();
    if (!stream) throw noStream();
    return {
      ...stream,
      afterRefusal: () => this.#next(streams),
      onServed: () => this.#refused.delete(stream.streamType),
    };
  }

  /**
   * A stream of each type that there is one of. The next is taken only when the one before was refused. Each client is
   * asked when its turn comes, and once more for another address: now and then a fresh one is refused, and the next
   * plays.
   */
  async *#streams(
    types: readonly StreamType[],
    { id, config }: AudioStreamRequest,
    failedUrl: string | null,
  ): AsyncGenerator<AudioStreamResult, void> {
    const offers = new Map<YoutubeApiClient, Promise<StreamOffer>>();
    const ask = (client: YoutubeApiClient) => {
      const offer = this.#client.getOffer(id, client);
      offers.set(client, offer);
      return offer;
    };
    const choose = async (type: StreamType, offer: StreamOffer) => {
      const streams = type === 'hls' ? await offer.hls() : offer.files();
      const others = streams.filter(({ url }) => failedUrl === null || !isSameStream(url, failedUrl));
      return chooseStream(new StreamManifest(others), type, config);
    };
    let failure = noStream();
    for (const type of types) {
      const client = streamClients[type];
      try {
        const stream = await choose(type, await (offers.get(client) ?? ask(client)));
        if (!stream) continue;
        yield stream;
        const another = this.#refused.has(type) ? null : await choose(type, await ask(client));
        if (another) {
          yield another;
          this.#refused.add(type);
        }
        throw streamRefused();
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
}

/** Addresses change with every request, so that a stream is known by its format and client. */
function isSameStream(url: string, otherUrl: string): boolean {
  return ['itag', 'c'].every((name) => urlField(url, name) === urlField(otherUrl, name));
}

/** Streams have fields in the query of their address, HLS playlists in its path. */
function urlField(url: string, name: string): string | undefined {
  return new RegExp(`[?&/]${name}[=/]([^&/]+)`).exec(url)?.[1];
}
