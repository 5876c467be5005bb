import { Logger } from '../../core/logging/logger';
import {
  type PlayHistoryRepository,
  playHistoryRepositoryProvider,
} from '../../data/repositories/play-history-repository';
import { type AsyncProvider, futureProvider } from '../../state/provider';

const log = new Logger('PlayHistory');

/** The newest thousand plays. */
export const playHistorySnapshotProvider = following('playHistorySnapshot', (history) => history.loadHistorySnapshot());

/** Over all plays. */
export const playHistoryStatsProvider = following('playHistoryStats', (history) => history.getHistoryStats());

/** The last play of each of the ten tracks that played last. */
export const recentPlayHistoryProvider = following('recentPlayHistory', (history) =>
  history.getRecentHistoryDistinct(),
);

/** Read again after each change of the history, for as long as a view shows it. */
function following<T>(name: string, read: (history: PlayHistoryRepository) => Promise<T>): AsyncProvider<T> {
  return futureProvider(
    name,
    (ref) => {
      const history = ref.watch(playHistoryRepositoryProvider);
      ref.onDispose(history.watchHistory().listen(() => ref.invalidateSelf()));
      return read(history).catch((error: unknown) => {
        log.error(`Reading ${name} failed`, error);
        throw error;
      });
    },
    { autoDispose: true },
  );
}
