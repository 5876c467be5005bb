import { platformProvider } from '../../platform-provider';
import { provider } from '../../state/provider';
import type { QorAudioService } from './audio-service';
import { SilentAudioSession } from './audio-session';
import { HtmlAudioPlayer } from './html-audio-player';
import { NativePlayerAudioService } from './native-player-audio-service';
import { Speaker } from './speaker';

/** One for the whole application, shared by music and live radio. */
export const audioServiceProvider = provider<QorAudioService>('audioService', (ref) => {
  const { media, clock } = ref.watch(platformProvider);
  return new NativePlayerAudioService(
    new HtmlAudioPlayer(media, clock, new Speaker(clock)),
    new SilentAudioSession(),
    clock,
  );
});
