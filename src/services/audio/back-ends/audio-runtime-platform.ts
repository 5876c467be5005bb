import type { Platform } from '../../../platform/platform';
import { platformProvider } from '../../../platform-provider';
import { provider } from '../../../state/provider';

/** "mobile": the page plays, and shows what plays to the system. "desktop": libmpv plays. */
export type AudioRuntimePlatform = 'mobile' | 'desktop';

/** The system does not decide it, but whether the host lends an engine. */
export function selectAudioRuntimePlatform({ audioEngines }: Pick<Platform, 'audioEngines'>): AudioRuntimePlatform {
  return audioEngines ? 'desktop' : 'mobile';
}

export const audioRuntimePlatformProvider = provider('audioRuntimePlatform', (ref) =>
  selectAudioRuntimePlatform(ref.read(platformProvider)),
);
