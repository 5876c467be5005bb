import { type SettingsRepository, settingsRepositoryProvider } from '../../data/repositories/settings-repository';
import type { LoadAccountHeaders, RequestHeaders, SourceId } from '../../data/sources/capabilities';
import type { Clock } from '../../platform/clock';
import { platformProvider } from '../../platform-provider';
import { provider } from '../../state/provider';

/** More than an open keyring takes on a busy machine. */
const PLAYING_WAITS_MS = 3000;

/**
 * Decides when requests to a service's API carry the person's login. It keeps no credentials, so a change of settings
 * or a logout counts from the next request on.
 */
export class SourceAuthContext {
  readonly #settings: SettingsRepository;
  readonly #loadAccountHeaders: LoadAccountHeaders;
  readonly #clock: Clock;
  /** For what a service has refused as it does to visitors, though the login went with the request. */
  readonly noteRefusal: (sourceType: SourceId) => void;
  /** The services whose login was not there in time. */
  readonly #late = new Set<SourceId>();

  constructor(
    settings: SettingsRepository,
    loadAccountHeaders: LoadAccountHeaders,
    clock: Clock,
    noteRefusal = (_sourceType: SourceId) => {},
  ) {
    this.#settings = settings;
    this.#loadAccountHeaders = loadAccountHeaders;
    this.#clock = clock;
    this.noteRefusal = noteRefusal;
  }

  /**
   * For resolving streams and reading details: only when the settings let playback use the login. Goes without one that
   * is not there in time, for the keyring's prompt may stay open for long.
   */
  async authForPlay(sourceType: SourceId): Promise<RequestHeaders | null> {
    return (await this.#mayPlayWithLogin(sourceType)) ? this.#loadInTime(sourceType) : null;
  }

  /**
   * As for playing, but waits for the login: what is downloaded without it would stay as it is, and what was refused
   * without it may play.
   */
  async authForDownload(sourceType: SourceId): Promise<RequestHeaders | null> {
    return (await this.#mayPlayWithLogin(sourceType)) ? this.#loadAccountHeaders(sourceType) : null;
  }

  /** For an import or a refresh, which say themselves whether they use the login. */
  async playlistImportAuth(sourceType: SourceId, useAuth: boolean): Promise<RequestHeaders | null> {
    return useAuth ? this.#loadAccountHeaders(sourceType) : null;
  }

  /** For a search that the service refuses to visitors. Like playing, it goes without a login that is not there in time. */
  readonly authForSearch: LoadAccountHeaders = (sourceType) => this.#loadInTime(sourceType);

  async #mayPlayWithLogin(sourceType: SourceId): Promise<boolean> {
    return (await this.#settings.get()).useAuthForPlay(sourceType);
  }

  async #loadInTime(sourceType: SourceId): Promise<RequestHeaders | null> {
    if (this.#late.has(sourceType)) return null;
    return new Promise((resolve, reject) => {
      const timer = this.#clock.after(PLAYING_WAITS_MS, () => {
        this.#late.add(sourceType);
        resolve(null);
      });
      this.#loadAccountHeaders(sourceType)
        .finally(() => {
          timer.cancel();
          this.#late.delete(sourceType);
        })
        .then(resolve, reject);
    });
  }
}

export const sourceAuthContextProvider = provider('sourceAuthContext', (ref) => {
  const accountOf = async (sourceType: SourceId) => {
    // The first screen needs the player, but no login.
    const { accountServicesProvider } = await import('./account-services');
    return ref.read(accountServicesProvider).find(({ platform }) => platform === sourceType);
  };
  return new SourceAuthContext(
    ref.watch(settingsRepositoryProvider),
    async (sourceType) => (await accountOf(sourceType))?.getAuthHeaders() ?? null,
    ref.watch(platformProvider).clock,
    async (sourceType) => (await accountOf(sourceType))?.noteRefusal(),
  );
});
