import { platformProvider } from '../../platform-provider';
import { createAudioService } from '../../services/audio/back-ends/audio-service-provider';
import { StreamTest } from '../../services/stream-test/stream-test';
import { provider } from '../../state/provider';
import { audioControllerProvider } from '../audio/audio-controller';

/** Ends with the page that shows it. It plays no louder than the music does. */
export const streamTestProvider = provider(
  'streamTest',
  (ref) => {
    const platform = ref.watch(platformProvider);
    const test = new StreamTest(platform, createAudioService(platform), ref.read(audioControllerProvider).volume);
    ref.onDispose(() => test.dispose());
    return test;
  },
  { autoDispose: true },
);
