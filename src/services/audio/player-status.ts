import type { Track } from '../../data/models/track';
import type { AudioStreamResult } from '../../data/sources/capabilities';
import type { QorAudioProcessingState, QorAudioService } from './audio-service';
import type { NowPlayingPublisher } from './now-playing-publisher';
import { initialPlayerState, type PlayerState } from './player-state';

export interface PlayerStatusOptions {
  readonly audio: QorAudioService;
  readonly publisher: NowPlayingPublisher;
  readonly onChange: (state: PlayerState) => void;
}

interface PublishedPlayback {
  readonly playing: boolean;
  readonly positionMs: number;
  readonly processingState: QorAudioProcessingState;
}

/** What plays, as the views and the system's media controls are told. Silent once disposed. */
export class PlayerStatus {
  readonly #options: PlayerStatusOptions;
  #state = initialPlayerState;
  #isDisposed = false;

  constructor(options: PlayerStatusOptions) {
    this.#options = options;
  }

  get state(): PlayerState {
    return this.#state;
  }

  get track(): Track | null {
    return this.#state.playingTrack;
  }

  change(changes: Partial<PlayerState>): void {
    if (this.#isDisposed) return;
    this.#state = { ...this.#state, ...changes };
    this.#options.onChange(this.#state);
  }

  /** Another track, or the same one better known. An earlier failure is forgotten. */
  showTrack(track: Track): void {
    if (this.#isDisposed) return;
    this.change({ playingTrack: track, error: null });
    this.#options.publisher.publishTrack(track);
  }

  showLoading(): void {
    const position = { positionMs: 0, bufferedPositionMs: 0, durationMs: null };
    this.change({ isLoading: true, error: null, ...position, ...streamDetails(null) });
    this.publishPlayback({ playing: false, positionMs: 0, processingState: 'loading' });
  }

  showNothing(): void {
    const position = { positionMs: 0, bufferedPositionMs: 0, durationMs: null };
    this.change({ playingTrack: null, error: null, ...position, ...streamDetails(null) });
    if (!this.#isDisposed) this.#options.publisher.publishStopped('music');
  }

  /** Of the back end's present state unless another is given. */
  publishPlayback(playback?: PublishedPlayback): void {
    if (this.#isDisposed) return;
    const { audio, publisher } = this.#options;
    const { isPlaying: playing, positionMs, processingState, bufferedPositionMs, speed } = audio;
    publisher.publishPlaybackState('music', {
      bufferedPositionMs,
      speed,
      ...(playback ?? { playing, positionMs, processingState }),
    });
  }

  dispose(): void {
    this.#isDisposed = true;
  }
}

export function streamDetails(stream: AudioStreamResult | null) {
  return {
    currentBitrate: stream?.bitrate ?? null,
    currentContainer: stream?.container ?? null,
    currentCodec: stream?.codec ?? null,
    currentStreamType: stream?.streamType ?? null,
  } satisfies Partial<PlayerState>;
}
