import type { SqlRow } from '../../platform/database';
import type { Stream, Unsubscribe } from '../../state/stream';

/** Reads rows when somebody listens and after each commit, and tells them when they differ from the last ones. */
export class WatchedRows implements Stream<SqlRow[]> {
  readonly #commits: Stream<void>;
  readonly #read: () => Promise<SqlRow[]>;

  constructor(commits: Stream<void>, read: () => Promise<SqlRow[]>) {
    this.#commits = commits;
    this.#read = read;
  }

  listen(onValue: (rows: SqlRow[]) => void, onError?: (error: unknown) => void): Unsubscribe {
    let told: string | undefined;
    let isListening = true;
    let isReading = false;
    let isStale = false;

    const refresh = async () => {
      isStale = true;
      if (isReading) return;
      isReading = true;
      while (isStale && isListening) {
        isStale = false;
        try {
          const rows = await this.#read();
          const content = JSON.stringify(rows);
          if (isListening && content !== told) {
            told = content;
            onValue(rows);
          }
        } catch (error) {
          if (isListening) onError?.(error);
        }
      }
      isReading = false;
    };

    const unsubscribe = this.#commits.listen(refresh);
    refresh();
    return () => {
      isListening = false;
      unsubscribe();
    };
  }
}
