import { type SettingsRepository, settingsRepositoryProvider } from '../../data/repositories/settings-repository';
import type { RequestHeaders, SourceId } from '../../data/sources/capabilities';
import { provider } from '../../state/provider';

/** The headers that carry the login to a service, or null without one. */
export type LoadAccountHeaders = (sourceType: SourceId) => Promise<RequestHeaders | null>;

/**
 * Decides when requests to a service's API carry the person's login. It keeps no credentials and remembers
 * nothing, so a change of settings or a logout counts from the next request on.
 */
export class SourceAuthContext {
  readonly #settings: SettingsRepository;
  readonly #loadAccountHeaders: LoadAccountHeaders;

  constructor(settings: SettingsRepository, loadAccountHeaders: LoadAccountHeaders) {
    this.#settings = settings;
    this.#loadAccountHeaders = loadAccountHeaders;
  }

  /** For resolving streams and reading details: only when the settings let playback use the login. */
  async authForPlay(sourceType: SourceId): Promise<RequestHeaders | null> {
    const settings = await this.#settings.get();
    return settings.useAuthForPlay(sourceType) ? this.#loadAccountHeaders(sourceType) : null;
  }

  /** For an import or a refresh, which say themselves whether they use the login. */
  async playlistImportAuth(sourceType: SourceId, useAuth: boolean): Promise<RequestHeaders | null> {
    return useAuth ? this.#loadAccountHeaders(sourceType) : null;
  }
}

export const sourceAuthContextProvider = provider(
  'sourceAuthContext',
  (ref) =>
    new SourceAuthContext(ref.watch(settingsRepositoryProvider), async (sourceType) => {
      // The first screen needs the player, but no login.
      const { accountServicesProvider } = await import('./account-services');
      const service = ref.read(accountServicesProvider).find(({ platform }) => platform === sourceType);
      return service?.getAuthHeaders() ?? null;
    }),
);
