import type { Bitrate, FileSize } from './units';

interface StreamBase {
  readonly url: string;
  /** The site's number of the format. */
  readonly itag: number;
  readonly bitrate: Bitrate;
  /** How long the address works, from the answer on. */
  readonly expiresInMs: number;
}

export interface AudioOnlyStreamInfo extends StreamBase {
  readonly kind: 'audioOnly';
  /** "mp4" or "webm". */
  readonly container: string;
  readonly size: FileSize;
  readonly audioCodec: string;
  /** The language, where a video was dubbed. */
  readonly audioTrack: { readonly id: string; readonly isOriginal: boolean } | null;
}

export interface MuxedStreamInfo extends StreamBase {
  readonly kind: 'muxed';
  readonly container: string;
  readonly audioCodec: string;
  readonly videoCodec: string;
  readonly qualityLabel: string;
}

/** One of the streams that an HLS playlist offers. */
export interface HlsStreamInfo extends StreamBase {
  readonly kind: 'hlsMuxed' | 'hlsVideoOnly' | 'hlsAudioOnly';
  readonly qualityLabel: string;
}

export type StreamInfo = AudioOnlyStreamInfo | MuxedStreamInfo | HlsStreamInfo;
