import type { ToastService } from '../../core/toasts/toast-service';
import type { PlayHistoryRepository } from '../../data/repositories/play-history-repository';
import type { SettingsRepository } from '../../data/repositories/settings-repository';
import type { Clock } from '../../platform/clock';
import type { Stream } from '../../state/stream';
import type { QorAudioService } from './audio-service';
import type { PlaybackStreams } from './audio-stream-manager';
import { BackEndEvents } from './back-end-events';
import { BufferStarvationWatchdog } from './buffer-starvation-watchdog';
import { LyricsAutoMatchCoordinator, type LyricsMatcher } from './lyrics-auto-match-coordinator';
import { type FetchMixTracks, MixSessionCoordinator } from './mix-session-coordinator';
import { NextMedia } from './next-media';
import type { NowPlayingPublisher } from './now-playing-publisher';
import { OutputDeviceGuard } from './output-device-guard';
import { PlayHistoryRecorder } from './play-history-recorder';
import { PlaybackFailures } from './playback-failures';
import { PlaybackRecoveryCoordinator } from './playback-recovery-coordinator';
import { defaultPlaybackTimeoutBudget } from './playback-timeout';
import type { PlayerState } from './player-state';
import { PlayerStatus } from './player-status';
import type { QueueManager } from './queue-manager';
import { QueuePlayer } from './queue-player';
import type { QueueState } from './queue-state';
import { QueueSync } from './queue-sync';
import { TrackEnd } from './track-end';
import { TrackPlayer } from './track-player';

/** What playback needs of the rest of QOR. */
export interface PlaybackEnvironment {
  readonly clock: Clock;
  readonly audio: QorAudioService;
  readonly queue: QueueManager;
  readonly streams: PlaybackStreams;
  readonly publisher: NowPlayingPublisher;
  readonly toasts: ToastService;
  readonly settings: SettingsRepository;
  readonly playHistory: PlayHistoryRepository;
  /** Null while no service offers Mixes. */
  readonly fetchMixTracks: FetchMixTracks | null;
  readonly lyrics: LyricsMatcher | null;
  readonly onLyricsMatchingChanged: (isMatching: boolean) => void;
  readonly isOnline: () => boolean;
  readonly networkRecoveries: Stream<void>;
}

export interface PlaybackListeners {
  readonly onPlayerState: (state: PlayerState) => void;
  readonly onQueueState: (state: QueueState) => void;
  /** Takes the back end from the radio; every request waits for it. */
  readonly stopRadio: () => Promise<void>;
  readonly isRadioActive: () => boolean;
}

export type PlaybackParts = ReturnType<typeof connectPlaybackParts>;

/** Makes the parts of playback and connects them. Each of them tells in its own file what it does. */
export function connectPlaybackParts(
  { clock, audio, queue, streams, publisher, toasts, settings, isOnline, ...environment }: PlaybackEnvironment,
  { onPlayerState, onQueueState, stopRadio, isRadioActive }: PlaybackListeners,
) {
  const history = new PlayHistoryRecorder(environment.playHistory);
  const lyrics = new LyricsAutoMatchCoordinator(environment.lyrics, settings, environment.onLyricsMatchingChanged);
  const status = new PlayerStatus({ audio, publisher, onChange: onPlayerState });
  const outputDevice = new OutputDeviceGuard(clock, toasts);
  const nextMedia = new NextMedia(audio, streams);
  const watchdog = new BufferStarvationWatchdog(clock, () => void failures.onBufferStarvation());
  const recovery = new PlaybackRecoveryCoordinator({
    clock,
    retry: (track) => player.retry(track),
    onEvent: (event) => void failures.onRecoveryEvent(event),
  });
  const mix = new MixSessionCoordinator({
    queue,
    toasts,
    clock,
    fetchTracks: environment.fetchMixTracks,
    onLoadingChanged: () => queueSync.updateSoon(),
  });
  const player: TrackPlayer = new TrackPlayer({
    audio,
    streams,
    clock,
    budget: defaultPlaybackTimeoutBudget,
    queue,
    status,
    beforePlayback: stopRadio,
    onLoading: () => {
      nextMedia.forget();
      watchdog.cancel();
    },
    onChange: () => queueSync.updateSoon(),
    onLoaded: (track, isNew) => {
      if (isNew) history.record(track);
      if (isNew) lyrics.onTrackStarted(track);
      if (player.playing.mode === 'mix') mix.onTrackStarted();
    },
  });
  const queueSync = new QueueSync({ queue, player, mix, nextMedia, isRadioActive, onChange: onQueueState });
  const queuePlayer = new QueuePlayer({
    audio,
    clock,
    queue,
    player,
    status,
    recovery,
    mix,
    outputDevice,
    toasts,
    isOnline,
  });
  const trackEnd = new TrackEnd({ audio, clock, queue, player, queuePlayer, nextMedia, mix, status, isRadioActive });
  const failures = new PlaybackFailures({
    streams,
    player,
    queuePlayer,
    trackEnd,
    recovery,
    status,
    isOnline,
  });
  const events = new BackEndEvents({
    audio,
    queue,
    player,
    status,
    trackEnd,
    failures,
    outputDevice,
    watchdog,
    isRadioActive,
  });
  return { status, player, queuePlayer, queueSync, mix, recovery, watchdog, trackEnd, events, lyrics };
}
