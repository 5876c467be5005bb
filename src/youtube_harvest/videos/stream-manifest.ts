import type { AudioOnlyStreamInfo, HlsStreamInfo, MuxedStreamInfo, StreamInfo } from './stream-info';

/** The streams of a video, in the order in which they were found. */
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
