import { TrackIndex } from '../../data/models/same-track';
import type { Track } from '../../data/models/track';
import { Notifier } from '../../state/notifier';
import { type NotifierProvider, notifierProvider } from '../../state/provider';

export interface SelectionState {
  readonly isSelectionMode: boolean;
  /** Each once, in the order in which they were selected. */
  readonly selected: TrackIndex;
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

const nothingSelected: SelectionState = { isSelectionMode: false, selected: new TrackIndex() };

/** Outside selection mode, only entering it does anything. */
class SelectionNotifier extends Notifier<SelectionState> {
  build(): SelectionState {
    return nothingSelected;
  }

  /** Forgets what was selected before. */
  enterSelectionMode(tracks: readonly Track[]): void {
    this.state = { isSelectionMode: true, selected: TrackIndex.ofUnique(tracks) };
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

  /** Selects just these. */
  selectAll(tracks: readonly Track[]): void {
    this.#select(tracks);
  }

  /** What is not among these has left the page, and with that the selection. */
  keepOnly(tracks: readonly Track[]): void {
    const shown = new TrackIndex(tracks);
    this.#select(this.state.selected.tracks.filter((track) => shown.find(track)));
  }

  deselectAll(): void {
    this.#select([]);
  }

  exitSelectionMode(): void {
    this.state = nothingSelected;
  }

  #select(tracks: readonly Track[]): void {
    if (this.state.isSelectionMode) this.state = { ...this.state, selected: TrackIndex.ofUnique(tracks) };
  }
}
