import { expect, it } from 'vitest';
import { testStation } from '../../../testing/scripted-live-rooms';
import { stationOf } from './radio-state';

const station = (number: string, hostUid: number | null) => Object.assign(testStation(number), { hostUid });

it('matches a found room to its saved station, even if that was saved with the short room ID', () => {
  const [found, short, other] = [station('21700001', 6), station('66', 6), station('3', null)];
  expect(stationOf({ stations: [other, short] }, found)).toBe(short);
  expect(stationOf({ stations: [other] }, found)).toBe(found);
  // The room may be saved twice, with its short and its real ID.
  const real = station('21700001', 6);
  expect(stationOf({ stations: [short, real] }, found)).toBe(real);
});
