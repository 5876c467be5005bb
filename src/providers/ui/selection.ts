import { partKey } from '../../data/models/same-track';
import type { Track } from '../../data/models/track';
import { Notifier } from '../../state/notifier';
import { type NotifierProvider, notifierProvider } from '../../state/provider';

export interface SelectionState {
  readonly isSelectionMode: boolean;
  /** By `partKey`, in the order in which they were selected. */
  readonly selected: ReadonlyMap<string, Track>;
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
  const count = tracks.filter((track) => selected.has(partKey(track))).length;
  if (count === 0) return 'none';
  return count === tracks.length ? 'all' : 'some';
}

const nothingSelected: SelectionState = { isSelectionMode: false, selected: new Map() };

/** Outside selection mode, only entering it does anything. */
class SelectionNotifier extends Notifier<SelectionState> {
  build(): SelectionState {
    return nothingSelected;
  }

  /** Forgets what was selected before. */
  enterSelectionMode(tracks: readonly Track[]): void {
    this.state = { isSelectionMode: true, selected: byKey(tracks) };
  }

  /** Selects all of them, or none when all were selected. */
  toggleSelection(tracks: readonly Track[]): void {
    const selected = [...this.state.selected.values()];
    if (selectionOf(this.state, tracks) === 'all') {
      const toggled = byKey(tracks);
      this.#select(byKey(selected.filter((track) => !toggled.has(partKey(track)))));
    } else {
      this.#select(byKey([...selected, ...tracks]));
    }
  }

  /** Selects just these. */
  selectAll(tracks: readonly Track[]): void {
    this.#select(byKey(tracks));
  }

  /** What is not among these has left the page, and with that the selection. */
  keepOnly(tracks: readonly Track[]): void {
    const shown = byKey(tracks);
    this.#select(new Map([...this.state.selected].filter(([key]) => shown.has(key))));
  }

  deselectAll(): void {
    this.#select(new Map());
  }

  exitSelectionMode(): void {
    this.state = nothingSelected;
  }

  #select(selected: ReadonlyMap<string, Track>): void {
    if (this.state.isSelectionMode) this.state = { ...this.state, selected };
  }
}

/** The first track of each key. */
function byKey(tracks: readonly Track[]): ReadonlyMap<string, Track> {
  const selected = new Map<string, Track>();
  for (const track of tracks) {
    const key = partKey(track);
    if (!selected.has(key)) selected.set(key, track);
  }
  return selected;
}
