/** 2024-03-05T07:09:30.000, as the person's clock shows it. */
export function formatLocalTime(date: Date): string {
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().replace('Z', '');
}
