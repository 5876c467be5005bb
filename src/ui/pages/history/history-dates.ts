import { dayOf } from '../../../core/formatting/local-time';
import { t } from '../../../i18n/texts';

/** With its year where that is not the present one. */
export function formatDay(day: Date, today: Date): string {
  const { dateFormat, dateFormatWithYear } = t.playHistoryPage;
  return day.getFullYear() === today.getFullYear() ? dateFormat(numbersOf(day)) : dateFormatWithYear(numbersOf(day));
}

/** Above the plays of a day. */
export function dayLabel(day: Date, today: Date): string {
  if (dayOf(day) === dayOf(today)) return t.playHistoryPage.dateToday;
  if (dayOf(day) === dayOf(today, -1)) return t.playHistoryPage.dateYesterday;
  return formatDay(day, today);
}

/** The longer ago, the less exact. */
export function formatPlayedTime(playedAt: Date, today: Date): string {
  if (playedAt.getFullYear() !== today.getFullYear()) return formatDay(playedAt, today);
  const time = `${twoDigits(playedAt.getHours())}:${twoDigits(playedAt.getMinutes())}`;
  return dayOf(playedAt) === dayOf(today) ? time : t.playHistoryPage.dateTimeFormat({ ...numbersOf(playedAt), time });
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}

function numbersOf(date: Date) {
  return { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() };
}
