import type { Bitrate, FileSize } from './units';

/** On what terms the site gives a client the addresses of streams. */
export interface StreamTerms {
  /** How long an address works, from the answer on. */
  readonly expiresInMs: number;
  /** The client's. Whoever comes to an address with another one is refused now and then. */
  readonly userAgent: string;
}

interface StreamBase extends StreamTerms {
  readonly url: string;
  /** The site's number of the format. */
  readonly itag: number;
  readonly bitrate: Bitrate;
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
