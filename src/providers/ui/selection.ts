import { TrackIndex } from '../../data/models/same-track';
import type { Track } from '../../data/models/track';
import { trackRepositoryProvider } from '../../data/repositories/track-repository';
import { Notifier } from '../../state/notifier';
import { type NotifierProvider, notifierProvider } from '../../state/provider';

export interface SelectionState {
  readonly isSelectionMode: boolean;
  /** Each once, in the order in which they were selected. */
  readonly selected: TrackIndex;
  /** What else is selected and still on its way from the library. Nothing is done with a part of a selection. */
  readonly awaitedIds: readonly number[];
}

export type SelectionProvider = NotifierProvider<SelectionNotifier, SelectionState>;

/** Each page has a selection of its own, which ends when the page goes. */
export const searchSelectionProvider = selectionProvider('searchSelection');
export const exploreSelectionProvider = selectionProvider('exploreSelection');
export const playlistDetailSelectionProvider = selectionProvider('playlistDetailSelection');

function selectionProvider(name: string): SelectionProvider {
  return notifierProvider(name, () => new SelectionNotifier(), { autoDispose: true });
}

/** Whether all, some or none of the tracks are selected. */
export function selectionOf({ selected }: SelectionState, tracks: readonly Track[]): 'all' | 'some' | 'none' {
  const count = tracks.filter((track) => selected.find(track)).length;
  if (count === 0) return 'none';
  return count === tracks.length ? 'all' : 'some';
}

/** As `selectionOf` answers "all", of a list that also holds stored tracks which are not loaded. */
export function isAllSelected(
  state: SelectionState,
  tracks: readonly Track[],
  unloadedIds: readonly number[] = [],
): boolean {
  if (selectionOf(state, tracks) !== 'all') return false;
  const selectedIds = new Set(state.selected.tracks.map(({ id }) => id));
  return state.awaitedIds.length > 0 || unloadedIds.every((id) => selectedIds.has(id));
}

const nothingSelected: SelectionState = { isSelectionMode: false, selected: new TrackIndex(), awaitedIds: [] };

/** Outside selection mode, only entering it does anything. */
class SelectionNotifier extends Notifier<SelectionState> {
  build(): SelectionState {
    return nothingSelected;
  }

  /** Forgets what was selected before. */
  enterSelectionMode(tracks: readonly Track[]): void {
    this.state = { ...nothingSelected, isSelectionMode: true, selected: TrackIndex.ofUnique(tracks) };
  }

  /** Selects all of them, or none when all were selected. */
  toggleSelection(tracks: readonly Track[]): void {
    const selected = this.state.selected.tracks;
    if (selectionOf(this.state, tracks) === 'all') {
      const toggled = new TrackIndex(tracks);
      this.#select(selected.filter((track) => !toggled.find(track)));
    } else {
      this.#select([...selected, ...tracks]);
    }
  }

  /** Selects just these, and the stored tracks that the page has not loaded. */
  async selectAll(tracks: readonly Track[], unloadedIds: readonly number[] = []): Promise<void> {
    this.#select(tracks);
    if (!this.state.isSelectionMode || unloadedIds.length === 0) return;
    this.state = { ...this.state, awaitedIds: unloadedIds };
    try {
      const unloaded = await this.ref.read(trackRepositoryProvider).getByIds(unloadedIds);
      // Others have left the list, or the selection was given up meanwhile.
      const awaited = new Set(this.state.awaitedIds);
      this.#select([...this.state.selected.tracks, ...unloaded.filter(({ id }) => awaited.has(id))]);
    } finally {
      this.state = { ...this.state, awaitedIds: [] };
    }
  }

  /** What is not among these has left the list, and with that the selection. */
  keepOnly(tracks: readonly Track[], unloadedIds: readonly number[]): void {
    const loaded = new TrackIndex(tracks);
    const unloaded = new Set(unloadedIds);
    this.#select(this.state.selected.tracks.filter((track) => loaded.find(track) || unloaded.has(track.id)));
    const listed = new Set([...tracks.map(({ id }) => id), ...unloadedIds]);
    this.state = { ...this.state, awaitedIds: this.state.awaitedIds.filter((id) => listed.has(id)) };
  }

  deselectAll(): void {
    if (this.state.isSelectionMode) this.enterSelectionMode([]);
  }

  exitSelectionMode(): void {
    this.state = nothingSelected;
  }

  #select(tracks: readonly Track[]): void {
    if (this.state.isSelectionMode) this.state = { ...this.state, selected: TrackIndex.ofUnique(tracks) };
  }
}
