import { Logger } from '../../../core/logging/logger';
import type { ToastService } from '../../../core/toasts/toast-service';
import type { PlayQueue } from '../../../data/models/play-queue';
import type { Track } from '../../../data/models/track';
import type { DynamicPlaylistSource } from '../../../data/sources/capabilities';
import { t } from '../../../i18n/texts';
import type { Clock } from '../../../platform/clock';
import type { QueueManager } from './queue-manager';

const log = new Logger('MixSessionCoordinator');

const WANTED_TRACKS = 10;
const MAXIMUM_ATTEMPTS = 10;
const ATTEMPT_PAUSE_MS = 1000;
/** Attempts with the last track before earlier ones serve as seeds. */
const LAST_TRACK_ATTEMPTS = 3;

export type FetchMixTracks = DynamicPlaylistSource['fetchMixTracks'];

/** A YouTube Mix that plays: the service gives it out in pages, without end. */
export interface MixPlaylistSession {
  readonly playlistId: string;
  readonly title: string;
  /** Every video that it has had, also those that left the queue. */
  readonly seenVideoIds: Set<string>;
}

export interface MixSessionOptions {
  readonly queue: QueueManager;
  readonly toasts: ToastService;
  readonly clock: Clock;
  /** Null while no service offers Mixes. */
  readonly fetchTracks: FetchMixTracks | null;
  /** Told when a load begins and when it has ended. */
  readonly onLoadingChanged: () => void;
}

/** Keeps the queue of a Mix going: fetches more tracks before it runs out. */
export class MixSessionCoordinator {
  readonly #options: MixSessionOptions;
  readonly #queue: QueueManager;
  #session: MixPlaylistSession | null = null;
  #pendingLoadMore: Promise<void> | null = null;

  constructor(options: MixSessionOptions) {
    this.#options = options;
    this.#queue = options.queue;
  }

  get session(): MixPlaylistSession | null {
    return this.#session;
  }

  /** The tracks that are being fetched; the end of the queue waits for them. */
  get pendingLoadMore(): Promise<void> | null {
    return this.#pendingLoadMore;
  }

  start(playlistId: string, title: string, tracks: readonly Track[]): void {
    this.#session = { playlistId, title, seenVideoIds: new Set(tracks.map((track) => track.sourceId)) };
    this.#pendingLoadMore = null;
  }

  exit(): void {
    this.#session = null;
    this.#pendingLoadMore = null;
  }

  /** Takes up the Mix that played in the last run. */
  restoreFrom({ isMixMode, mixPlaylistId, mixSeedVideoId, mixTitle }: PlayQueue): void {
    if (!isMixMode || mixPlaylistId === null || mixSeedVideoId === null || mixTitle === null) return;
    log.debug(`Restoring Mix mode: ${mixTitle}`);
    this.start(mixPlaylistId, mixTitle, this.#queue.tracks);
  }

  /** Told whenever a track of the queue starts. */
  onTrackStarted(): void {
    const session = this.#session;
    if (!session || this.#pendingLoadMore) return;
    const { length } = this.#queue.tracks;
    const remaining = length - 1 - this.#queue.currentIndex;
    if (length === 0 || remaining > (length > 2 ? 1 : 0)) return;

    log.debug(`Mix mode: ${remaining} tracks remaining, loading more before queue end...`);
    const loading = this.#loadMore(session).finally(() => {
      if (this.#pendingLoadMore !== loading) return;
      this.#pendingLoadMore = null;
      this.#options.onLoadingChanged();
    });
    this.#pendingLoadMore = loading;
    this.#options.onLoadingChanged();
  }

  /** Playback is about to go on. The end of a Mix is only the end of what was fetched so far: there it waits for more. */
  async extend(): Promise<void> {
    this.onTrackStarted();
    if (this.#queue.isAtEnd) await this.#pendingLoadMore;
  }

  async #loadMore(session: MixPlaylistSession): Promise<void> {
    const { toasts, fetchTracks } = this.#options;
    log.info('Loading more Mix tracks...');
    try {
      if (!fetchTracks) throw new Error('YouTube source unavailable');
      const found = await this.#collect(session, fetchTracks);
      if (this.#session !== session) return;
      if (found.length === 0) {
        log.warning('Mix load failed: no new tracks');
        toasts.showInfo(t.audio.mixLoadMoreFailed);
        return;
      }
      log.info(`Mix load complete: adding ${found.length} new tracks`);
      for (const track of found) session.seenVideoIds.add(track.sourceId);
      await this.#queue.addAll(found);
    } catch (error) {
      log.error('Failed to load more Mix tracks', error);
      toasts.showInfo(t.audio.mixLoadMoreError);
    }
  }

  /** Asks again with other tracks as seeds until there are enough videos that the session has not had. */
  async #collect(session: MixPlaylistSession, fetchTracks: FetchMixTracks): Promise<Track[]> {
    // Tracks may leave the queue meanwhile.
    const seeds = this.#queue.tracks;
    const found: Track[] = [];
    for (let attempt = 1; attempt <= MAXIMUM_ATTEMPTS; attempt += 1) {
      const currentVideoId = seedFor(attempt, seeds);
      log.debug(`Attempt ${attempt}/${MAXIMUM_ATTEMPTS}: using ${currentVideoId} as seed`);
      try {
        const page = await fetchTracks({ playlistId: session.playlistId, currentVideoId });
        const known = new Set([...session.seenVideoIds, ...found.map((track) => track.sourceId)]);
        const fresh = page.tracks.filter((track) => !known.has(track.sourceId));
        log.debug(`Attempt ${attempt}: got ${fresh.length} new tracks (total: ${found.length + fresh.length})`);
        found.push(...fresh);
      } catch (error) {
        log.warning(`Attempt ${attempt} failed: ${error}`);
      }
      if (this.#session !== session || found.length >= WANTED_TRACKS) break;
      if (attempt < MAXIMUM_ATTEMPTS) await this.#options.clock.delay(ATTEMPT_PAUSE_MS);
      if (this.#session !== session) break;
    }
    return found;
  }
}

/** The last track first, then one further back at each attempt. */
function seedFor(attempt: number, seeds: readonly Track[]): string {
  const steps = Math.max(0, attempt - LAST_TRACK_ATTEMPTS);
  const seed = seeds[seeds.length - 1 - steps] ?? seeds.at(-1);
  return seed?.sourceId ?? '';
}
