import { expect, it, vi } from 'vitest';
import { ManualClock } from '../../../../testing/manual-clock';
import { Logger } from '../../../core/logging/logger';
import { type QrCodePollResult, QrPoll, type QrPolling } from './qr-login';

function start(ask: QrPolling['ask'], maximumAttempts = 20) {
  const clock = new ManualClock();
  const poll = new QrPoll({ intervalMs: 2000, maximumAttempts, ask }, clock, new Logger('test'));
  const results: QrCodePollResult[] = [];
  return { clock, results, listen: () => poll.listen((result) => results.push(result)) };
}

it('waits before it asks, keeps the answers for a late listener, and gives up after its last attempt', async () => {
  const ask = vi.fn<QrPolling['ask']>(async () => ({ status: 'waiting' }));
  const { clock, results, listen } = start(ask, 2);
  await clock.advance(1999);
  expect(ask).not.toHaveBeenCalled();
  await clock.advance(1);
  listen();
  await clock.advance(60_000);
  expect(results.map(({ status }) => status)).toEqual(['waiting', 'waiting', 'expired']);
});

it('gives up only after five failures in a row', async () => {
  let attempts = 0;
  const { clock, results, listen } = start(async () => {
    attempts += 1;
    if (attempts === 5) return { status: 'scanned' };
    throw new Error('offline');
  });
  listen();
  await clock.advance(60_000);
  expect(attempts).toBe(10);
  expect(results.filter(({ status }) => status === 'expired')).toEqual([
    { status: 'expired', message: 'Network error' },
  ]);
});

it.each([0, 2000])('tells and asks nothing more when its listener leaves after %i ms', async (stayMs) => {
  let answer = (_result: QrCodePollResult) => {};
  const { clock, results, listen } = start(() => new Promise((resolve) => (answer = resolve)));
  const leave = listen();
  await clock.advance(stayMs);
  leave();
  answer({ status: 'scanned' });
  await clock.advance(0);
  expect([results, clock.pending]).toEqual([[], 0]);
});
