import { Logger } from '../../../core/logging/logger';
import { type SettingsRepository, settingsRepositoryProvider } from '../../../data/repositories/settings-repository';
import type { Files } from '../../../platform/files';
import { platformProvider } from '../../../platform-provider';
import { provider } from '../../../state/provider';

const log = new Logger('DownloadPathManager');

export const downloadPathManagerProvider = provider(
  'downloadPathManager',
  (ref) => new DownloadPathManager(ref.watch(settingsRepositoryProvider), ref.watch(platformProvider).files),
);

/** What the view that asks for a folder shows. */
export interface FolderPrompts {
  /** Null when the person gives up. */
  chooseFolder(): Promise<string | null>;
  showPermissionError(): unknown;
}

/** The folder that the person chose for downloads. */
export class DownloadPathManager {
  readonly #settings: SettingsRepository;
  readonly #files: Files;

  constructor(settings: SettingsRepository, files: Files) {
    this.#settings = settings;
    this.#files = files;
  }

  async hasConfiguredPath(): Promise<boolean> {
    return Boolean(await this.getCurrentDownloadPath());
  }

  async getCurrentDownloadPath(): Promise<string | null> {
    return (await this.#settings.get()).customDownloadDir;
  }

  /** No file is moved or deleted. */
  async saveDownloadPath(path: string): Promise<void> {
    await this.#settings.update((settings) => {
      settings.customDownloadDir = path;
    });
  }

  /** A folder that can be written to, or null. It is not stored yet. */
  async selectDirectory(prompts: FolderPrompts): Promise<string | null> {
    const folder = await prompts.chooseFolder();
    if (folder === null || (await this.#verifyWritePermission(folder))) return folder;
    await prompts.showPermissionError();
    return null;
  }

  async #verifyWritePermission(folder: string): Promise<boolean> {
    const probe = `${folder}/.qor_test`;
    try {
      await this.#files.appendText(probe, '');
      await this.#files.delete(probe);
      return true;
    } catch (error) {
      log.warning(`Can't write to ${folder}: ${error}`);
      return false;
    }
  }
}
