import { Logger } from '../../../core/logging/logger';
import type { SettingsRepository } from '../../../data/repositories/settings-repository';
import { AUTOMATIC_DEVICE, type QorAudioDevice, type QorAudioService } from './audio-service';

const log = new Logger('PreferredAudioDevice');

/** Remembers the output device that the person chose, and selects it in later runs as soon as devices are known. */
export class PreferredAudioDevice {
  readonly #audio: QorAudioService;
  readonly #settings: SettingsRepository;
  #wasSought = false;

  constructor(audio: QorAudioService, settings: SettingsRepository) {
    this.#audio = audio;
    this.#settings = settings;
  }

  async choose(device: QorAudioDevice): Promise<void> {
    await this.#audio.setAudioDevice(device);
    const isAutomatic = device.name === AUTOMATIC_DEVICE.name;
    await this.#settings.update((settings) => {
      settings.preferredAudioDeviceId = isAutomatic ? null : device.name;
      settings.preferredAudioDeviceName = isAutomatic ? null : device.description;
    });
  }

  /** Once in a run: from then on the device is the person's to change. */
  async restore(devices: readonly QorAudioDevice[]): Promise<void> {
    if (this.#wasSought || devices.length === 0) return;
    this.#wasSought = true;
    const { preferredAudioDeviceId: name, preferredAudioDeviceName } = await this.#settings.get();
    if (!name) return;
    log.info(`Restoring preferred audio device: ${name}`);
    // One that is not connected yet is used as soon as it is.
    await this.#audio.setAudioDevice({ name, description: preferredAudioDeviceName ?? '' });
  }
}
