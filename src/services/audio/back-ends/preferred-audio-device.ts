import { Logger } from '../../../core/logging/logger';
import type { SettingsRepository } from '../../../data/repositories/settings-repository';
import type { QorAudioDevice, QorAudioService } from './audio-service';

const log = new Logger('PreferredAudioDevice');

/** Selects the output device that the person chose in an earlier run, as soon as devices are known. */
export class PreferredAudioDevice {
  readonly #audio: QorAudioService;
  readonly #settings: SettingsRepository;
  #wasSought = false;

  constructor(audio: QorAudioService, settings: SettingsRepository) {
    this.#audio = audio;
    this.#settings = settings;
  }

  /** Once in a run: from then on the device is the person's to change. */
  async restore(devices: readonly QorAudioDevice[]): Promise<void> {
    if (this.#wasSought || devices.length === 0) return;
    this.#wasSought = true;
    const { preferredAudioDeviceId } = await this.#settings.get();
    if (!preferredAudioDeviceId) return;
    const device = devices.find(({ name }) => name === preferredAudioDeviceId);
    if (device) {
      log.info(`Restoring preferred audio device: ${device.name}`);
      await this.#audio.setAudioDevice(device);
    } else {
      log.info(`Preferred audio device "${preferredAudioDeviceId}" is not connected`);
    }
  }
}
