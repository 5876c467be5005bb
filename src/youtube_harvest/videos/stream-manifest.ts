import type { AudioOnlyStreamInfo, HlsStreamInfo, MuxedStreamInfo, StreamInfo } from './stream-info';

/** What a video can be heard from, in the order in which it was found. */
export class StreamManifest {
  readonly audioOnly: readonly AudioOnlyStreamInfo[];
  readonly muxed: readonly MuxedStreamInfo[];
  readonly hls: readonly HlsStreamInfo[];

  constructor(streams: readonly StreamInfo[]) {
    this.audioOnly = streams.filter((stream) => stream.kind === 'audioOnly');
    this.muxed = streams.filter((stream) => stream.kind === 'muxed');
    this.hls = streams.filter((stream) => stream.kind !== 'audioOnly' && stream.kind !== 'muxed');
  }
}
