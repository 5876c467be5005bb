import { expect, it } from 'vitest';
import { shownStreamOrder } from './shown-stream-order';

it.each([
  { stored: ['hls', 'muxed'], shown: ['muxed', 'audioOnly'] },
  { stored: ['muxed', 'muxed'], shown: ['muxed', 'audioOnly'] },
  { stored: [], shown: ['audioOnly', 'muxed'] },
] as const)('shows $stored as $shown for a service without HLS', ({ stored, shown }) => {
  expect(shownStreamOrder(stored, ['audioOnly', 'muxed'])).toEqual(shown);
});
