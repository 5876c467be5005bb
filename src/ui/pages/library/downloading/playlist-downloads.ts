import { Logger } from '../../../../core/logging/logger';
import type { ToastService } from '../../../../core/toasts/toast-service';
import type { Playlist } from '../../../../data/models/playlist';
import type { Track } from '../../../../data/models/track';
import { t } from '../../../../i18n/texts';
import type { DownloadService } from '../../../../services/download/queue/download-service';
import type { Step } from '../../../widgets/dialogs/confirm-dialog';

const log = new Logger('PlaylistDetail');

/** What was asked for; it chooses the words of the answer. */
export type DownloadBatchLabel = 'oneTrack' | 'groupParts' | 'selectedTracks';

export interface PlaylistDownloadTools {
  /** As it is at the moment. */
  readonly playlist: () => Playlist | null;
  /** Asking for it starts it. */
  readonly service: () => Pick<DownloadService, 'addTracksDownload' | 'addPlaylistDownload'>;
  readonly toasts: ToastService;
  readonly confirm: (step: Step) => Promise<boolean>;
  /** Asks for a folder unless there is one. False when the person gives up. */
  readonly ensureFolder: () => Promise<boolean>;
  readonly openManager: () => void;
  readonly isShown: () => boolean;
}

/** Puts tracks of one playlist into the queue of downloads, and tells how it went while the page is still shown. */
export class PlaylistDownloads {
  readonly #tools: PlaylistDownloadTools;

  constructor(tools: PlaylistDownloadTools) {
    this.#tools = tools;
  }

  /** Where the track was downloaded to for this playlist. */
  pathOf(track: Track): string | null {
    const playlist = this.#tools.playlist();
    return playlist && track.getDownloadPath(playlist.id, playlist.name);
  }

  async downloadAll(): Promise<void> {
    const { playlist, service, confirm } = this.#tools;
    const texts = t.library.detail;
    const isSure = await confirm({
      title: texts.confirmDownloadTitle,
      content: texts.confirmDownloadContent({ n: playlist()?.trackCount ?? 0 }),
      confirmLabel: texts.download,
    });
    if (!isSure) return;
    await this.#withFolder(async (current) => {
      const n = await service().addPlaylistDownload(current);
      this.#pointToQueue(n > 0 ? texts.addedToDownloadQueue({ n }) : texts.playlistInQueueOrEmpty);
    });
  }

  /** False when it failed, and is worth another try. */
  download(tracks: readonly Track[], label: DownloadBatchLabel): Promise<boolean> {
    return this.#withFolder(async (playlist) => {
      const { added, skippedDownloaded, skippedExisting } = await this.#tools
        .service()
        .addTracksDownload(tracks, playlist);
      const words = wordsFor(label);
      if (added > 0) this.#pointToQueue(words.added({ n: added }));
      else if (skippedDownloaded === 0) this.#pointToQueue(words.queued);
      else if (this.#tools.isShown())
        this.#tools.toasts.showSuccess(skippedExisting > 0 ? words.either : words.downloaded);
    });
  }

  async #withFolder(add: (playlist: Playlist) => Promise<void>): Promise<boolean> {
    const { ensureFolder, playlist, toasts } = this.#tools;
    try {
      const current = (await ensureFolder()) && playlist();
      if (current) await add(current);
      return true;
    } catch (error) {
      toasts.showFailure(log, error);
      return false;
    }
  }

  #pointToQueue(message: string): void {
    const { toasts, openManager, isShown } = this.#tools;
    if (isShown()) toasts.showWithAction(message, { label: t.library.detail.view, onPress: openManager });
  }
}

/** For when some were added, and for when all are queued, downloaded, or either of the two. */
function wordsFor(label: DownloadBatchLabel) {
  const texts = t.library.detail;
  return {
    oneTrack: {
      added: () => texts.addedToDownloadQueueSingle,
      queued: texts.downloadTaskExists,
      downloaded: texts.songAlreadyDownloaded,
      either: texts.alreadyDownloaded,
    },
    groupParts: {
      added: texts.addedPartsToDownloadQueue,
      queued: texts.allPartsInDownloadQueue,
      downloaded: texts.allPartsAlreadyDownloaded,
      either: texts.allPartsDownloadedOrQueued,
    },
    selectedTracks: {
      added: texts.addedToDownloadQueue,
      queued: texts.downloadTaskExists,
      downloaded: texts.alreadyDownloaded,
      either: texts.alreadyDownloaded,
    },
  }[label];
}
