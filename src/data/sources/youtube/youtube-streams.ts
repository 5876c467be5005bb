import type { SourceErrorKind } from '../../../core/errors/source-failure';
import type { Http } from '../../../platform/http';
import { defaultStreamClients, YoutubeApiClient } from '../../../youtube_harvest/reverse_engineering/youtube-config';
import type { StreamClient } from '../../../youtube_harvest/videos/stream-client';
import { StreamManifest } from '../../../youtube_harvest/videos/stream-manifest';
import { YoutubeHarvest } from '../../../youtube_harvest/youtube-harvest';
import type { AudioStreamConfig, AudioStreamRequest, AudioStreamResult } from '../capabilities';
import { asYouTubeFailure, noStream } from './youtube-failure';
import { chooseStream } from './youtube-stream-choice';

/** All clients ask the same servers, so that the others would fail as well. */
const failuresForAll: readonly SourceErrorKind[] = ['network', 'timeout', 'rateLimited'];

type LoadManifest = () => Promise<StreamManifest>;

/** Finds what to play of a video. All failures are a `YouTubeApiException`. */
export class YouTubeStreams {
  readonly #client: StreamClient;
  readonly #http: Http;

  constructor(client: StreamClient, http: Http) {
    this.#client = client;
    this.#http = http;
  }

  /** The most dependable client mostly has what is wanted; the others are only asked when it has not. */
  find(request: AudioStreamRequest): Promise<AudioStreamResult> {
    return findStream(request.config, this.#manifests(request, defaultStreamClients.slice(0, 1)));
  }

  /** What failed may be every address of a client, so that the other clients are asked first. */
  async findOther(request: AudioStreamRequest, failedUrl: string): Promise<AudioStreamResult | null> {
    const otherClients = defaultStreamClients.filter(({ name }) => name !== urlField(failedUrl, 'c'));
    const manifests = this.#manifests(request, otherClients).map(
      (load): LoadManifest =>
        async () =>
          withoutStream(await load(), failedUrl),
    );
    try {
      return await findStream(request.config, manifests);
    } catch (error) {
      if (asYouTubeFailure(error).kind === 'unavailable') return null;
      throw error;
    }
  }

  /** Where a stream may be found, in the order in which to look. Each is loaded when it is first needed. */
  #manifests({ id, authHeaders }: AudioStreamRequest, firstClients: readonly YoutubeApiClient[]): LoadManifest[] {
    const manifests = [() => this.#client.getManifest(id, firstClients), () => this.#client.getManifest(id)];
    if (authHeaders) {
      // Only clients in a browser take a login, and of them this one gets streams with plain addresses.
      const signedIn = new YoutubeHarvest(this.#http, authHeaders).videos.streams;
      manifests.push(() => signedIn.getManifest(id, [YoutubeApiClient.webSafari]));
    }
    return manifests.map(once);
  }
}

/** A stream of the first type that there is one of. */
async function findStream(config: AudioStreamConfig, manifests: readonly LoadManifest[]): Promise<AudioStreamResult> {
  let failure = noStream();
  for (const type of config.streamPriority) {
    for (const load of manifests) {
      try {
        const stream = chooseStream(await load(), type, config);
        if (stream) return stream;
      } catch (error) {
        const reason = asYouTubeFailure(error);
        if (failuresForAll.includes(reason.kind)) throw reason;
        // What one client hears about the video tells more than that another got nothing.
        if (failure.code === 'no_stream') failure = reason;
      }
    }
  }
  throw failure;
}

function once(load: LoadManifest): LoadManifest {
  let manifest: Promise<StreamManifest> | undefined;
  return () => {
    manifest ??= load();
    return manifest;
  };
}

/** Addresses change with every request, so that a stream is known by its format and client. */
function withoutStream({ audioOnly, muxed, hls }: StreamManifest, address: string): StreamManifest {
  const isOther = ({ url }: { readonly url: string }) =>
    urlField(url, 'itag') !== urlField(address, 'itag') || urlField(url, 'c') !== urlField(address, 'c');
  return new StreamManifest([...audioOnly, ...muxed, ...hls].filter(isOther));
}

/** Streams have fields in the query of their address, HLS playlists in its path. */
function urlField(url: string, name: string): string | undefined {
  return new RegExp(`[?&/]${name}[=/]([^&/]+)`).exec(url)?.[1];
}
