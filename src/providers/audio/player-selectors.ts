import { provider } from '../../state/provider';
import { audioControllerProvider, queueStateProvider } from './audio-controller';

// The player's state changes many times a second. Each of these changes only with what it names.

export const currentTrackProvider = provider('currentTrack', (ref) =>
  ref.watch(audioControllerProvider, (state) => state.playingTrack),
);

export const playbackSpeedProvider = provider('playbackSpeed', (ref) =>
  ref.watch(audioControllerProvider, (state) => state.speed),
);

/** Null values while a downloaded file plays. */
export const currentStreamMetadataProvider = provider('currentStreamMetadata', (ref) =>
  ref.watch(audioControllerProvider, (state) => ({
    bitrate: state.currentBitrate,
    container: state.currentContainer,
    codec: state.currentCodec,
    streamType: state.currentStreamType,
  })),
);

export const desktopAudioDeviceStateProvider = provider('desktopAudioDeviceState', (ref) =>
  ref.watch(audioControllerProvider, (state) => ({
    audioDevices: state.audioDevices,
    currentDevice: state.currentAudioDevice,
  })),
);

export const queueProvider = provider('queue', (ref) => ref.watch(queueStateProvider, (state) => state.queue));

export const upcomingTracksProvider = provider('upcomingTracks', (ref) =>
  ref.watch(queueStateProvider, (state) => state.upcomingTracks),
);

export const queueControlStateProvider = provider('queueControlState', (ref) =>
  ref.watch(queueStateProvider, ({ isShuffleEnabled, loopMode, isMixMode, canPlayPrevious, canPlayNext }) => ({
    isShuffleEnabled,
    loopMode,
    isMixMode,
    canPlayPrevious,
    canPlayNext,
  })),
);
