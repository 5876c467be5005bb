import { Logger } from '../../core/logging/logger';
import { platformProvider } from '../../platform-provider';
import { provider } from '../../state/provider';
import { imageAddressesProvider } from '../images/image-addresses';
import { showInMediaSession } from './browser-media-session';
import { QorAudioHandler } from './qor-audio-handler';

const log = new Logger('QorAudioHandler');

export const qorAudioHandlerProvider = provider('qorAudioHandler', (ref) => {
  const { clock } = ref.read(platformProvider);
  const handler = new QorAudioHandler(clock);
  const session = globalThis.navigator?.mediaSession;
  if (!session) {
    log.warning('This browser has no media session: the system shows no media controls');
    return handler;
  }
  const images = ref.read(imageAddressesProvider);
  showInMediaSession(handler, session, clock, (url, size) => images.find({ url, size }));
  return handler;
});
