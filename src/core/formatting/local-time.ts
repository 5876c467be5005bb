/** 2024-03-05T07:09:30.000, as the person's clock shows it. */
export function formatLocalTime(date: Date): string {
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().replace('Z', '');
}

/** The midnight at which the day begins. By the person's calendar, whose days may have 23 or 25 hours. */
export function dayOf(time: Date, daysLater = 0): number {
  return new Date(time.getFullYear(), time.getMonth(), time.getDate() + daysLater).getTime();
}
