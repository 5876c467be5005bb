/** In the order of severity. */
export const logLevels = ['debug', 'info', 'warning', 'error'] as const;
export type LogLevel = (typeof logLevels)[number];

const letters: Record<LogLevel, string> = { debug: 'D', info: 'I', warning: 'W', error: 'E' };

export interface LogEntryFields {
  readonly level: LogLevel;
  readonly tag: string;
  readonly message: string;
  readonly error: string | null;
  readonly stackTrace: string | null;
  readonly timestamp: Date;
}

/** One accepted log call, free of secrets. */
export class LogEntry implements LogEntryFields {
  readonly level: LogLevel;
  readonly tag: string;
  readonly message: string;
  readonly error: string | null;
  readonly stackTrace: string | null;
  readonly timestamp: Date;

  constructor(fields: LogEntryFields) {
    this.level = fields.level;
    this.tag = fields.tag;
    this.message = fields.message;
    this.error = fields.error;
    this.stackTrace = fields.stackTrace;
    this.timestamp = fields.timestamp;
  }

  /** 09:05:03.007 */
  get formattedTime(): string {
    const { timestamp: time } = this;
    const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map((part) => padded(part, 2)).join(':');
    return `${clock}.${padded(time.getMilliseconds(), 3)}`;
  }

  /** What follows the message: the error and its stack trace, each on an indented line of its own. */
  get details(): string {
    const error = this.error === null ? '' : `\n  Error: ${this.error}`;
    const stackTrace = this.stackTrace === null ? '' : `\n  StackTrace: ${this.stackTrace}`;
    return error + stackTrace;
  }

  toFileLine(): string {
    const { timestamp: time } = this;
    const date = `${padded(time.getFullYear(), 4)}-${padded(time.getMonth() + 1, 2)}-${padded(time.getDate(), 2)}`;
    return `${date} ${this.formattedTime} [${letters[this.level]}] [${this.tag}] ${this.message}${this.details}`;
  }

  /** The short form, for copying. */
  toString(): string {
    return `[${letters[this.level]}] ${this.formattedTime} [${this.tag}] ${this.message}`;
  }
}

function padded(value: number, length: number): string {
  return String(value).padStart(length, '0');
}
