import { expect, it, onTestFinished, vi } from 'vitest';
import { dayOf } from '../../core/formatting/local-time';
import { PlayHistory } from '../../data/models/play-history';
import { buildHistoryTimelineRows, filterHistory, groupByDay, type HistoryFilter } from './history-timeline';

const everything: HistoryFilter = {
  selectedSource: null,
  selectedDate: null,
  searchKeyword: null,
  sortOrder: 'timeDesc',
};

function play(title: string, time: string, artist: string | null = null): PlayHistory {
  const sourceType = title === 'Rain' ? 'bilibili' : 'youtube';
  return new PlayHistory({ sourceType, sourceId: title, title, artist, playedAt: new Date(`2026-${time}`) });
}

const plays = [
  play('Ferry', '03-04T10:00'),
  play('Rain', '03-04T09:00', 'Ferry Lights'),
  play('Rain', '03-04T00:00', 'Ferry Lights'),
  play('Ferry', '03-03T23:59:59'),
  play('Glass', '03-03T12:00'),
  play('Ferry', '03-03T11:00'),
];

function timeline(filter: Partial<HistoryFilter>, collapsedDays = new Set<number>()): string {
  return buildHistoryTimelineRows(groupByDay(filterHistory(plays, { ...everything, ...filter })), collapsedDays)
    .map((row) => (row.kind === 'day' ? `${new Date(row.day).getDate()}(${row.plays.length})` : row.play.title))
    .join(' ');
}

it.each<[Partial<HistoryFilter>, string]>([
  [{}, '4(3) Ferry Rain Rain 3(3) Ferry Glass Ferry'],
  [{ sortOrder: 'timeAsc' }, '4(3) Rain Rain Ferry 3(3) Ferry Glass Ferry'],
  [{ sortOrder: 'playCount' }, '4(3) Ferry Rain Rain 3(3) Ferry Ferry Glass'],
  [{ sortOrder: 'playCount', selectedDate: new Date('2026-03-04T15:00') }, '4(3) Rain Rain Ferry'],
  [{ selectedDate: new Date('2026-03-03T00:00') }, '3(3) Ferry Glass Ferry'],
  [{ searchKeyword: 'FERRY' }, '4(3) Ferry Rain Rain 3(2) Ferry Ferry'],
  [{ searchKeyword: 'ferry', selectedSource: 'bilibili' }, '4(2) Rain Rain'],
])('with %o shows %s', (filter, expected) => {
  expect(timeline(filter)).toBe(expected);
});

it('keeps the header of a collapsed day', () => {
  expect(timeline({}, new Set([dayOf(new Date('2026-03-04T10:00'))]))).toBe('4(3) 3(3) Ferry Glass Ferry');
});

it.each([
  ['03-29', '03-30'],
  ['10-25', '10-26'],
])('ends %s, when the clocks change, at its own midnight', (day, next) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  onTestFinished(() => void vi.unstubAllEnvs());
  const around = [play('after', `${next}T00:00`), play('last', `${day}T23:59:59`)];
  const shown = filterHistory(around, { ...everything, selectedDate: new Date(`2026-${day}T00:00`) });
  expect(shown.map(({ title }) => title)).toEqual(['last']);
});
