import { BrowserClock } from '../../../src/platform/browser/browser-clock';
import type { Media } from '../../../src/platform/media';
import { SilentAudioSession } from '../../../src/services/audio/back-ends/audio-session';
import { NativePlayerAudioService } from '../../../src/services/audio/back-ends/page/native-player-audio-service';
import { PageEngine } from '../../../src/services/audio/back-ends/page/page-engine';
import { Speaker } from '../../../src/services/audio/back-ends/page/speaker';
import type { PlaybackEndReason } from '../../../src/services/audio/back-ends/playback-end-reason';
import { Recorder } from './recorder';

declare global {
  interface Window {
    /** Functions of the host, exposed by `openAudioPage`. */
    registerMedia: Media['register'];
    mediaFailure: Media['failure'];
    releaseMedia: Media['release'];
    audio: AudioPage;
  }
}

export type AudioPage = Awaited<ReturnType<typeof openAudio>>;

/** The page's audio back end on its own. */
async function openAudio() {
  const media: Media = {
    register: window.registerMedia,
    failure: window.mediaFailure,
    release: window.releaseMedia,
  };
  const clock = new BrowserClock();
  const context = new AudioContext();
  const recorder = await Recorder.on(context);
  const player = new PageEngine(media, clock, new Speaker(clock, () => ({ context, node: recorder.node })));
  const service = new NativePlayerAudioService(player, new SilentAudioSession(), clock);
  const endReasons: PlaybackEndReason[] = [];
  service.endReasons.listen((reason) => endReasons.push(reason));
  await service.initialize();
  const until = async (isSo: () => boolean) => {
    while (!isSo()) await clock.delay(20);
  };
  return { service, recorder, endReasons, clock, until };
}

window.audio = await openAudio();
