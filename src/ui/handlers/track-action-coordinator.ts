import type { ToastService } from '../../core/toasts/toast-service';
import type { Track } from '../../data/models/track';
import { t } from '../../i18n/texts';
import type { Texts } from '../../i18n/zh-cn';
import type { MultiTrackAction, TrackAction } from './track-actions';

/** What track actions ask of the audio controller. It tells of refusals and failures itself. */
export interface TrackActionPlayer {
  playTemporary(track: Track): Promise<void>;
  /** False when the queue did not take the track. */
  addNext(track: Track): Promise<boolean>;
  addToQueue(track: Track): Promise<boolean>;
}

/** How several queued tracks are told of. */
export interface QueuedTexts {
  readonly addedToNext: (values: { count: number }) => string;
  readonly addedToQueue: (values: { count: number }) => string;
}

/** For the parts of one video. */
export function partTexts({ searchPage: { toast } }: Texts): QueuedTexts {
  return { addedToNext: toast.addedPartsToNext, addedToQueue: toast.addedPartsToQueue };
}

export interface TrackActionTools {
  readonly player: TrackActionPlayer;
  readonly toasts: ToastService;
  /** Asks for the playlists; settles when that is over. */
  readonly addToPlaylist: (tracks: readonly Track[]) => Promise<unknown>;
  /** Whether the page is still there to tell and ask something. */
  readonly isShown: () => boolean;
}

/** Does what was chosen in a menu of tracks, and tells how it went while the page is still shown. */
export class TrackActionCoordinator {
  readonly #tools: TrackActionTools;

  constructor(tools: TrackActionTools) {
    this.#tools = tools;
  }

  async handleSingle(action: TrackAction, track: Track): Promise<void> {
    if (action === 'play') await this.#tools.player.playTemporary(track);
    else await this.handleMulti(action, [track]);
  }

  async handleMulti(
    action: MultiTrackAction,
    tracks: readonly Track[],
    texts: QueuedTexts = t.selectionMode,
  ): Promise<void> {
    const { player, addToPlaylist, isShown } = this.#tools;
    switch (action) {
      case 'play_next': {
        // Each goes right behind the current track, so the last one goes first.
        const count = await countAccepted(tracks.toReversed(), (track) => player.addNext(track));
        this.#tell(count, tracks.length === 1 ? t.general.addedToNext : texts.addedToNext({ count }));
        break;
      }
      case 'add_to_queue': {
        const count = await countAccepted(tracks, (track) => player.addToQueue(track));
        this.#tell(count, tracks.length === 1 ? t.general.addedToQueue : texts.addedToQueue({ count }));
        break;
      }
      case 'add_to_playlist':
        if (isShown()) await addToPlaylist(tracks);
        break;
    }
  }

  #tell(count: number, message: string): void {
    if (count > 0 && this.#tools.isShown()) this.#tools.toasts.showSuccess(message);
  }
}

/** One after the other, so that the queue keeps their order. */
async function countAccepted(tracks: readonly Track[], add: (track: Track) => Promise<boolean>): Promise<number> {
  let count = 0;
  for (const track of tracks) if (await add(track)) count += 1;
  return count;
}
