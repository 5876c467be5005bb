import { platformProvider } from '../../platform-provider';
import { provider } from '../../state/provider';

/** "mobile": the page plays, and shows what plays to the system. "desktop": libmpv plays. */
export type AudioRuntimePlatform = 'mobile' | 'desktop';

export function selectAudioRuntimePlatform(systemName: string): AudioRuntimePlatform {
  return ['android', 'ios'].includes(systemName.toLowerCase()) ? 'mobile' : 'desktop';
}

export const audioRuntimePlatformProvider = provider('audioRuntimePlatform', (ref) =>
  selectAudioRuntimePlatform(ref.read(platformProvider).systemName),
);
