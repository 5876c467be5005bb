import { dayOf } from '../../../core/formatting/local-time';
import { t } from '../../../i18n/texts';

/** With its year where that is not the present one. */
export function formatDay(day: Date, now: Date): string {
  const { dateFormat, dateFormatWithYear } = t.playHistoryPage;
  return day.getFullYear() === now.getFullYear() ? dateFormat(numbersOf(day)) : dateFormatWithYear(numbersOf(day));
}

/** Above the plays of a day. */
export function dayLabel(day: Date, now: Date): string {
  if (dayOf(day) === dayOf(now)) return t.playHistoryPage.dateToday;
  if (dayOf(day) === dayOf(now, -1)) return t.playHistoryPage.dateYesterday;
  return formatDay(day, now);
}

/** The longer ago, the less exact. */
export function formatPlayedTime(playedAt: Date, now: Date): string {
  if (playedAt.getFullYear() !== now.getFullYear()) return formatDay(playedAt, now);
  const time = `${twoDigits(playedAt.getHours())}:${twoDigits(playedAt.getMinutes())}`;
  return dayOf(playedAt) === dayOf(now) ? time : t.playHistoryPage.dateTimeFormat({ ...numbersOf(playedAt), time });
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}

function numbersOf(date: Date) {
  return { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() };
}
