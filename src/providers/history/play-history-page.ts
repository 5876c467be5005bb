import type { PlayHistory } from '../../data/models/play-history';
import { playHistoryRepositoryProvider } from '../../data/repositories/play-history-repository';
import { dataOf } from '../../state/async-value';
import { Notifier } from '../../state/notifier';
import { notifierProvider, provider } from '../../state/provider';
import {
  filterHistory,
  type GroupedHistory,
  groupByDay,
  type HistoryFilter,
  type HistorySortOrder,
} from './history-timeline';
import { playHistorySnapshotProvider } from './play-history';

export interface PlayHistoryPageState extends HistoryFilter {
  /** The field for the keyword is open. */
  readonly isSearching: boolean;
  readonly isMultiSelectMode: boolean;
  /** Also those that a filter has hidden since. */
  readonly selectedIds: ReadonlySet<number>;
}

/** Filters and selection of the history's page, which end when it goes. */
export const playHistoryPageProvider = notifierProvider('playHistoryPage', () => new PlayHistoryPageNotifier(), {
  autoDispose: true,
});

/** What passes the page's filters, in its order. Undefined while there is no snapshot. */
const filteredPlayHistoryProvider = provider(
  'filteredPlayHistory',
  (ref) => {
    const plays = ref.watch(playHistorySnapshotProvider, dataOf);
    const filter = ref.watch(playHistoryPageProvider, filterOf);
    return plays && filterHistory(plays, filter);
  },
  { autoDispose: true },
);

export const groupedPlayHistoryProvider = provider(
  'groupedPlayHistory',
  (ref): GroupedHistory | undefined => {
    const plays = ref.watch(filteredPlayHistoryProvider);
    return plays && groupByDay(plays);
  },
  { autoDispose: true },
);

export function filterOf({ selectedSource, selectedDate, searchKeyword, sortOrder }: HistoryFilter): HistoryFilter {
  return { selectedSource, selectedDate, searchKeyword, sortOrder };
}

/** Whether all, some or none of the plays are selected. Undefined outside selection mode. */
export function selectionOfPlays(
  { isMultiSelectMode, selectedIds }: PlayHistoryPageState,
  plays: readonly PlayHistory[],
): 'all' | 'some' | 'none' | undefined {
  if (!isMultiSelectMode) return undefined;
  const count = plays.filter(({ id }) => selectedIds.has(id)).length;
  if (count === 0) return 'none';
  return count === plays.length ? 'all' : 'some';
}

class PlayHistoryPageNotifier extends Notifier<PlayHistoryPageState> {
  protected build(): PlayHistoryPageState {
    return {
      selectedSource: null,
      selectedDate: null,
      searchKeyword: null,
      sortOrder: 'timeDesc',
      isSearching: false,
      isMultiSelectMode: false,
      selectedIds: new Set(),
    };
  }

  setSource(selectedSource: string | null): void {
    this.#change({ selectedSource });
  }

  setSortOrder(sortOrder: HistorySortOrder): void {
    this.#change({ sortOrder });
  }

  setSelectedDate(selectedDate: Date | null): void {
    this.#change({ selectedDate });
  }

  /** The keyword goes with its field. */
  setSearching(isSearching: boolean): void {
    this.#change(isSearching ? { isSearching } : { isSearching, searchKeyword: null });
  }

  setSearchKeyword(keyword: string | null): void {
    this.#change({ searchKeyword: keyword || null });
  }

  enterMultiSelectMode(id: number): void {
    this.#change({ isMultiSelectMode: true, selectedIds: new Set([id]) });
  }

  exitMultiSelectMode(): void {
    this.#change({ isMultiSelectMode: false, selectedIds: new Set() });
  }

  /** Selects all of them, or none when all were selected. */
  toggleSelection(plays: readonly PlayHistory[]): void {
    const selectedIds = new Set(this.state.selectedIds);
    const wereSelected = plays.every(({ id }) => selectedIds.has(id));
    for (const { id } of plays) {
      if (wereSelected) selectedIds.delete(id);
      else selectedIds.add(id);
    }
    this.#change({ selectedIds });
  }

  /** Selects just these. */
  selectAll(plays: readonly PlayHistory[]): void {
    this.#change({ selectedIds: new Set(plays.map(({ id }) => id)) });
  }

  deselectAll(): void {
    this.#change({ selectedIds: new Set() });
  }

  /** Answers how many there were. */
  async deleteSelected(): Promise<number> {
    const count = await this.ref.read(playHistoryRepositoryProvider).deleteHistories([...this.state.selectedIds]);
    this.exitMultiSelectMode();
    return count;
  }

  #change(changes: Partial<PlayHistoryPageState>): void {
    this.state = { ...this.state, ...changes };
  }
}
