import { Logger } from '../../../core/logging/logger';
import type { ToastService } from '../../../core/toasts/toast-service';
import type { Track } from '../../../data/models/track';
import { t } from '../../../i18n/texts';
import { MAXIMUM_QUEUE_LENGTH, type QueueManager } from './queue-manager';

const log = new Logger('QueueCommands');

/** "blocked" when the queue does not take the change; the person was told where that is not plain to see. */
export type QueueMutation =
  { readonly status: 'applied' | 'blocked' } | { readonly status: 'failed'; readonly error: unknown };

/** What a person does to the queue. It never throws, and leaves the order of a Mix to the service that made it. */
export class QueueCommands {
  readonly #queue: QueueManager;
  readonly #toasts: ToastService;

  constructor(queue: QueueManager, toasts: ToastService) {
    this.#queue = queue;
    this.#toasts = toasts;
  }

  async add(track: Track, isMixMode: boolean): Promise<QueueMutation> {
    if (isMixMode) return this.#refuseInMix();
    log.info(`Adding to queue: ${track.title}`);
    let isFull = false;
    const mutation = await this.#run('add track to queue', async () => {
      isFull = !(await this.#queue.add(track));
    });
    if (!isFull) return mutation;
    this.#toasts.showError(t.audio.queueFull({ count: MAXIMUM_QUEUE_LENGTH }));
    return { status: 'blocked' };
  }

  async addNext(tracks: readonly Track[], isMixMode: boolean): Promise<QueueMutation> {
    if (isMixMode) return this.#refuseInMix();
    log.info(`Adding next: ${tracks.length === 1 ? tracks[0]?.title : `${tracks.length} tracks`}`);
    return this.#run('add track as next', () => this.#queue.addNext(tracks));
  }

  async addAll(tracks: readonly Track[], isMixMode: boolean): Promise<QueueMutation> {
    if (isMixMode) return this.#refuseInMix();
    log.info(`Adding ${tracks.length} tracks to queue`);
    return this.#run('add tracks to queue', () => this.#queue.addAll(tracks));
  }

  async move(from: number, to: number): Promise<QueueMutation> {
    log.debug(`Moving in queue: ${from} -> ${to}`);
    return this.#run('move in queue', () => this.#queue.move(from, to));
  }

  async removeAt(index: number): Promise<QueueMutation> {
    log.debug(`Removing from queue at index: ${index}`);
    return this.#run(`remove from queue at index ${index}`, () => this.#queue.removeAt(index));
  }

  async clear(): Promise<QueueMutation> {
    log.info('Clearing queue');
    return this.#run('clear queue', () => this.#queue.clear());
  }

  async shuffle(isMixMode: boolean): Promise<QueueMutation> {
    if (isMixMode) return { status: 'blocked' };
    log.info('Shuffling queue');
    return this.#run('shuffle queue', () => this.#queue.shuffle());
  }

  #refuseInMix(): QueueMutation {
    this.#toasts.showInfo(t.audio.mixPlaylistNoAdd);
    return { status: 'blocked' };
  }

  async #run(description: string, action: () => Promise<void>): Promise<QueueMutation> {
    try {
      await action();
      return { status: 'applied' };
    } catch (error) {
      log.error(`Failed to ${description}`, error);
      return { status: 'failed', error };
    }
  }
}
