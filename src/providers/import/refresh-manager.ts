import { failureMessage } from '../../core/errors/user-message';
import { Logger } from '../../core/logging/logger';
import { toastServiceProvider } from '../../core/toasts/toast-service';
import type { Playlist } from '../../data/models/playlist';
import { t } from '../../i18n/texts';
import { platformProvider } from '../../platform-provider';
import { type ImportProgress, noImportProgress } from '../../services/import/links/import-progress';
import { type ImportService, importServiceFactoryProvider } from '../../services/import/links/import-service';
import type { ImportResult } from '../../services/import/links/imported-playlists';
import { Notifier } from '../../state/notifier';
import { notifierProvider, providerFamily } from '../../state/provider';
import { libraryInvalidationCoordinatorProvider } from '../library/library-invalidation';

const log = new Logger('Refresh');

const KEEP_COMPLETED_MS = 3000;
const KEEP_FAILED_MS = 5000;

export interface PlaylistRefreshState extends ImportProgress {
  readonly playlistId: number;
  readonly playlistName: string;
  /** Why it failed, in words for the person. */
  readonly error: string | null;
}

/** The refreshes that run or have just ended, by the ids of their playlists. */
export type RefreshManagerState = ReadonlyMap<number, PlaylistRefreshState>;

interface RefreshOptions {
  /**
   * Only a failure is told. After an edit, another toast would replace the one that tells how the edit went, and
   * "Nothing was removed" would seem to speak of it.
   */
  readonly isQuiet?: boolean;
  /** Nobody asked for it. The reason of a failure is told only when it isn't the one that was told last. */
  readonly isAutomatic?: boolean;
}

export const refreshManagerProvider = notifierProvider('refreshManager', () => new RefreshManagerNotifier());

export const isPlaylistRefreshingProvider = providerFamily(
  'isPlaylistRefreshing',
  (ref, playlistId: number) => ref.watch(refreshManagerProvider, (state) => isActive(state.get(playlistId))),
  { autoDispose: true },
);

export function activeRefreshList(state: RefreshManagerState): readonly PlaylistRefreshState[] {
  return [...state.values()].filter(isActive);
}

function isActive(refresh: PlaylistRefreshState | undefined): boolean {
  return refresh?.status === 'parsing' || refresh?.status === 'importing';
}

/** Refreshes imported playlists, whoever asks for it, and tells the person and the views how it went. */
class RefreshManagerNotifier extends Notifier<RefreshManagerState> {
  readonly #running = new Map<number, ImportService>();
  /** Changed at their service while they were being refreshed. */
  readonly #outdated = new Set<number>();
  /** Why the playlists couldn't be refreshed, as the person was told and somebody asked for no refresh since. */
  readonly #toldFailures = new Map<number, string>();

  protected build(): RefreshManagerState {
    this.ref.onDispose(() => {
      for (const service of this.#running.values()) service.cancelImport();
      this.#running.clear();
      this.#outdated.clear();
      this.#toldFailures.clear();
    });
    return new Map();
  }

  /** Null when the playlist is being refreshed already. A failure is shown to the person and thrown. */
  async refreshPlaylist(
    { id, name }: Pick<Playlist, 'id' | 'name'>,
    options: RefreshOptions = {},
  ): Promise<ImportResult | null> {
    // Whoever asks is also told of a failure that is on its way.
    if (!options.isAutomatic) this.#toldFailures.delete(id);
    if (this.#running.has(id)) return null;
    const service = this.ref.read(importServiceFactoryProvider)();
    const isCurrent = () => this.#running.get(id) === service;
    const refresh = { ...noImportProgress, playlistId: id, playlistName: name, error: null };
    this.#running.set(id, service);
    this.#show({ ...refresh, status: 'parsing', currentItem: t.refreshProvider.parsing });
    service.progressStream.listen((progress) => {
      if (isCurrent()) this.#show({ ...refresh, ...progress });
    });
    try {
      const result = await service.refreshPlaylist(id);
      if (isCurrent()) this.#complete(refresh, result, options);
      return result;
    } catch (error) {
      if (!isCurrent()) return null;
      this.#fail(refresh, failureMessage(log, 'Refreshing a playlist failed', error));
      throw error;
    } finally {
      if (this.#outdated.delete(id)) this.followRemoteEdit({ id, name });
    }
  }

  /** For whoever doesn't wait for the outcome. */
  startRefresh(playlist: Pick<Playlist, 'id' | 'name'>, options?: RefreshOptions): void {
    // The failure was logged and shown.
    this.refreshPlaylist(playlist, options).catch(() => {});
  }

  /** A refresh that is under way may have read the playlist before the edit, so another one follows it. */
  followRemoteEdit(playlist: Pick<Playlist, 'id' | 'name'>): void {
    if (this.#running.has(playlist.id)) this.#outdated.add(playlist.id);
    else this.startRefresh(playlist, { isQuiet: true });
  }

  #complete(refresh: PlaylistRefreshState, result: ImportResult, { isQuiet }: RefreshOptions): void {
    this.#end({ ...refresh, status: 'completed' }, KEEP_COMPLETED_MS);
    this.#toldFailures.delete(refresh.playlistId);
    this.ref.read(libraryInvalidationCoordinatorProvider).playlistsChanged([refresh.playlistId]);
    if (isQuiet) return;
    const toasts = this.ref.read(toastServiceProvider);
    const name = refresh.playlistName;
    if (result.hasShrunk) toasts.showWarning(t.refreshProvider.shrunk({ name }));
    else toasts.showSuccess(t.refreshProvider.completed({ name }) + describeChanges(result));
  }

  #fail(refresh: PlaylistRefreshState, error: string): void {
    this.#end({ ...refresh, status: 'failed', error }, KEEP_FAILED_MS);
    if (this.#toldFailures.get(refresh.playlistId) === error) return;
    this.#toldFailures.set(refresh.playlistId, error);
    this.ref.read(toastServiceProvider).showError(t.refreshProvider.failed({ name: refresh.playlistName, error }));
  }

  #end(outcome: PlaylistRefreshState, keepMs: number): void {
    this.#running.delete(outcome.playlistId);
    this.#show(outcome);
    // By then a newer refresh of the playlist may stand in its place.
    this.ref.read(platformProvider).clock.after(keepMs, () => {
      this.state = new Map([...this.state].filter(([, refresh]) => refresh !== outcome));
    });
  }

  #show(refresh: PlaylistRefreshState): void {
    this.state = new Map(this.state).set(refresh.playlistId, refresh);
  }
}

function describeChanges({ addedCount, removedCount, skippedCount }: ImportResult): string {
  const { added, removed, unchanged, separator, noChanges } = t.refreshProvider;
  const changes = [
    addedCount > 0 && added({ count: addedCount }),
    removedCount > 0 && removed({ count: removedCount }),
    skippedCount > 0 && unchanged({ count: skippedCount }),
  ];
  return changes.filter(Boolean).join(separator) || noChanges;
}
