import { Logger } from '../../core/logging/logger';
import { toastServiceProvider } from '../../core/toasts/toast-service';
import type { Track } from '../../data/models/track';
import type { VideoPage } from '../../data/models/video-detail';
import { Notifier } from '../../state/notifier';
import { notifierProvider } from '../../state/provider';
import { searchProvider } from './search';

const log = new Logger('Search');

export interface VideoPartsState {
  /** By source id; an empty list for what has no parts. */
  readonly parts: ReadonlyMap<string, readonly VideoPage[]>;
  /** Source ids. */
  readonly loading: ReadonlySet<string>;
  /** Source ids of found videos and group keys of those in the library, whose parts are shown. */
  readonly expanded: ReadonlySet<string>;
}

const nothingKnown: VideoPartsState = { parts: new Map(), loading: new Set(), expanded: new Set() };

/** The parts of the videos that the search page shows. They go with the page. */
export const videoPartsProvider = notifierProvider('videoParts', () => new VideoPartsNotifier(), { autoDispose: true });

export class VideoPartsNotifier extends Notifier<VideoPartsState> {
  build(): VideoPartsState {
    return nothingKnown;
  }

  /** Asks the service once, and opens the row when there are several parts. A failure is told, and the next call asks again. */
  async load(track: Track): Promise<void> {
    const { sourceId } = track;
    if (this.state.parts.has(sourceId) || this.state.loading.has(sourceId)) return;
    const { ref } = this;
    this.state = { ...this.state, loading: new Set([...this.state.loading, sourceId]) };
    try {
      const parts = await ref.read(searchProvider.notifier).loadVideoPagesForTrack(track);
      this.state = { ...this.state, parts: new Map([...this.state.parts, [sourceId, parts]]) };
      if (parts.length > 1) this.#expand(sourceId, true);
    } catch (error) {
      if (ref.mounted) ref.read(toastServiceProvider).showFailure(log, error);
    } finally {
      const loading = new Set(this.state.loading);
      loading.delete(sourceId);
      this.state = { ...this.state, loading };
    }
  }

  toggleExpanded(key: string): void {
    this.#expand(key, !this.state.expanded.has(key));
  }

  reset(): void {
    this.state = nothingKnown;
  }

  #expand(key: string, isExpanded: boolean): void {
    const expanded = new Set(this.state.expanded);
    if (isExpanded) expanded.add(key);
    else expanded.delete(key);
    this.state = { ...this.state, expanded };
  }
}
