import { EventStream, type Stream } from '../../state/stream';
import { formatLogDetails, formatLogLine, type LogEntry, type LogLevel, logLevels } from './log-entry';
import type { LogFileSink } from './log-file-sink';
import { redactSensitive } from './redaction';

const KEPT_ENTRIES = 500;

const consoleLabels: Record<LogLevel, string> = {
  debug: '[DEBUG]',
  info: '[INFO]',
  warning: '[WARN]',
  error: '[ERROR]',
};

/** Takes every log call: keeps the latest entries, tells listeners, and writes to the console and the log file. */
export class AppLogger {
  /** Calls below this level are dropped. */
  minLevel: LogLevel = 'info';
  readonly #entries: LogEntry[] = [];
  readonly #stream = new EventStream<LogEntry>();
  #fileSink: LogFileSink | null = null;

  /** The latest entries, the oldest first. */
  get logs(): readonly LogEntry[] {
    return [...this.#entries];
  }

  /** Every accepted entry, told after the log call has returned. */
  get logStream(): Stream<LogEntry> {
    return this.#stream;
  }

  get fileSink(): LogFileSink | null {
    return this.#fileSink;
  }

  /** Leaves the log files as they are. */
  clearLogs(): void {
    this.#entries.length = 0;
  }

  /**
   * The first sink also gets what was logged before it; a later one, after the host came back, continues its file.
   * Logging goes on without a file when the sink can't be opened.
   */
  async attachFileSink(sink: LogFileSink): Promise<void> {
    await sink.open();
    if (!sink.isOpen) return;
    const earlier = this.#fileSink ? [] : this.#entries;
    this.#fileSink = sink;
    for (const entry of earlier) sink.write(formatLogLine(entry));
  }

  log(level: LogLevel, tag: string, message: string, error?: unknown): void {
    if (logLevels.indexOf(level) < logLevels.indexOf(this.minLevel)) return;
    const entry: LogEntry = {
      level,
      tag,
      message: redactSensitive(message),
      error: error === undefined || error === null ? null : redactSensitive(String(error)),
      stackTrace: stackTraceOf(error),
      timestamp: new Date(),
    };
    this.#entries.push(entry);
    if (this.#entries.length > KEPT_ENTRIES) this.#entries.shift();
    queueMicrotask(() => this.#stream.emit(entry));
    this.#fileSink?.write(formatLogLine(entry));
    print(entry);
  }
}

/** The frames alone: a stack begins with the error's message, which may hold what was just redacted. */
function stackTraceOf(error: unknown): string | null {
  if (!(error instanceof Error) || !error.stack) return null;
  const frames = error.stack.split('\n').filter((line) => /^\s+at /.test(line));
  return frames.length === 0 ? null : redactSensitive(frames.join('\n').trimStart());
}

function print(entry: LogEntry): void {
  const text = `${consoleLabels[entry.level]} [${entry.tag}] ${entry.message}${formatLogDetails(entry)}`;
  if (entry.level === 'error') console.error(text);
  else if (entry.level === 'warning') console.warn(text);
  else if (entry.level === 'info') console.info(text);
  else console.debug(text);
}

export const appLogger = new AppLogger();
