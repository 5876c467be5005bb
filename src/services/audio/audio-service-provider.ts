import { platformProvider } from '../../platform-provider';
import { provider } from '../../state/provider';
import { audioRuntimePlatformProvider } from './audio-runtime-platform';
import type { QorAudioService } from './audio-service';
import { SilentAudioSession } from './audio-session';
import { HtmlAudioPlayer } from './html-audio-player';
import { MpvAudioService } from './mpv-audio-service';
import { MpvPlayer } from './mpv-player';
import { NativePlayerAudioService } from './native-player-audio-service';
import { Speaker } from './speaker';

/** One for the whole application, shared by music and live radio. */
export const audioServiceProvider = provider<QorAudioService>('audioService', (ref) => {
  const { audioEngines, media, clock } = ref.watch(platformProvider);
  const session = new SilentAudioSession();
  if (ref.watch(audioRuntimePlatformProvider) === 'desktop' && audioEngines) {
    return new MpvAudioService(new MpvPlayer(audioEngines), session, clock);
  }
  return new NativePlayerAudioService(new HtmlAudioPlayer(media, clock, new Speaker(clock)), session, clock);
});
