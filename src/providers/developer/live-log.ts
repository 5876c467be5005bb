import { appLogger } from '../../core/logging/app-logger';
import { type LogEntry, type LogLevel, logLevels } from '../../core/logging/log-entry';
import type { Timer } from '../../platform/clock';
import { platformProvider } from '../../platform-provider';
import { Notifier } from '../../state/notifier';
import { notifierProvider } from '../../state/provider';

const KEPT_ENTRIES = 1000;
/** What is logged within this time is shown in one go, so that a flood does not draw the list for each line. */
const GATHER_MS = 100;

/** The log since a little before the viewer was opened, the oldest entry first. */
export const liveLogProvider = notifierProvider('liveLog', () => new LiveLogNotifier(), { autoDispose: true });

class LiveLogNotifier extends Notifier<readonly LogEntry[]> {
  #arrived: LogEntry[] = [];
  #gathering: Timer | null = null;

  protected build(): readonly LogEntry[] {
    const { clock } = this.ref.read(platformProvider);
    const earlier = appLogger.logs;
    // The logger tells of an entry a moment after it has kept it.
    const known = new WeakSet(earlier);
    this.ref.onDispose(
      appLogger.logStream.listen((entry) => {
        if (known.has(entry)) return;
        this.#arrived.push(entry);
        this.#gathering ??= clock.after(GATHER_MS, () => this.#showArrived());
      }),
    );
    this.ref.onDispose(() => this.#gathering?.cancel());
    return earlier;
  }

  /** The log files stay. */
  clear(): void {
    appLogger.clearLogs();
    this.#arrived = [];
    this.state = [];
  }

  #showArrived(): void {
    this.#gathering = null;
    this.state = [...this.state, ...this.#arrived.splice(0)].slice(-KEPT_ENTRIES);
  }
}

/** The words are sought in message and tag, not in the error. */
export function filterLog(entries: readonly LogEntry[], lowest: LogLevel, words: string): LogEntry[] {
  const levels = logLevels.slice(logLevels.indexOf(lowest));
  const sought = words.toLowerCase();
  const isFound = (text: string) => text.toLowerCase().includes(sought);
  return entries.filter(({ level, message, tag }) => levels.includes(level) && (isFound(message) || isFound(tag)));
}
