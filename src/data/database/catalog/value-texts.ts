/** How the database viewer shows values. What is absent shows as "null". */

function showValue(value: unknown): string {
  return value instanceof Date ? showDate(value) : String(value);
}

/** The named fields of a record, each under its own name. */
export function showFields<T, Name extends keyof T & string>(record: T, ...names: Name[]): Record<string, string> {
  return Object.fromEntries(names.map((name) => [name, showValue(record[name])]));
}

/** 2024-03-05T07:09:30.000, in local time. */
function showDate(date: Date): string {
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()];
  return `${padded(day).join('-')}T${padded(time).join(':')}.${String(date.getMilliseconds()).padStart(3, '0')}`;
}

/** 2024-03-05 07:09, in local time. */
export function showMinute(date: Date): string {
  return showDate(date).slice(0, -':00.000'.length).replace('T', ' ');
}

function padded(numbers: readonly number[]): string[] {
  return numbers.map((number) => String(number).padStart(2, '0'));
}

export function showUrl(url: string | null): string {
  return truncate(url, 60);
}

export function showPath(path: string | null): string {
  return truncate(path, 80);
}

function truncate(text: string | null, limit: number): string {
  if (text === null) return 'null';
  return text.length <= limit ? text : `${text.slice(0, limit)}...`;
}

export function showBytes(bytes: number | null): string {
  if (bytes === null) return 'null';
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(1)} KB`;
  if (bytes < 1024 ** 3) return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
  return `${(bytes / 1024 ** 3).toFixed(2)} GB`;
}

export function showDecimals(number: number | null, decimals: number): string {
  return number === null ? 'null' : number.toFixed(decimals);
}

/** #FF2196F3 */
export function showColor(color: number | null): string {
  return color === null ? 'null' : `#${color.toString(16).toUpperCase().padStart(8, '0')}`;
}

export function showIds(ids: readonly number[]): string {
  if (ids.length === 0) return '[]';
  const first = ids.slice(0, 10).join(', ');
  return ids.length > 10 ? `${first}... (${ids.length} total)` : first;
}
