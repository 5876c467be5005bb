import { setTimeout as delay } from 'node:timers/promises';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { NodeHttpClient } from '../host/network/node-http-client';
import type { NetworkConditions } from './control';
import { noiseUrl } from './music/noise';
import { startStandIn } from './server';

const SONG = 'https://music.163.com/';
const COVER = 'https://i.ytimg.com/vi_lc/';

let setNetwork: (network: NetworkConditions) => void;
let client: NodeHttpClient;

beforeEach(async () => {
  const standIn = await startStandIn();
  onTestFinished(() => standIn.close());
  client = new NodeHttpClient(standIn.rewriteUrl);
  setNetwork = (network) => {
    standIn.control.network = network;
  };
});

async function ask(url: string) {
  const { message } = await client.send({
    url,
    method: 'GET',
    headers: {},
    connectTimeoutMs: 10_000,
    receiveTimeoutMs: 60_000,
    maximumRedirects: 0,
    signal: new AbortController().signal,
  });
  return message;
}

/** Reads and measures a whole response. */
async function fetched(url: string) {
  const start = performance.now();
  const message = await ask(url);
  const { localPort } = message.socket;
  let bytes = 0;
  for await (const chunk of message) bytes += chunk.length;
  return { bytes, localPort, ms: performance.now() - start };
}

it('adds the connection time only to the first request to each host', async () => {
  setNetwork({ roundTripMs: 100, megabitsPerSecond: 100 });
  const [song, cover] = [await fetched(SONG), await fetched(COVER)];
  expect(Math.min(song.ms, cover.ms)).toBeGreaterThan(295);
  const again = [];
  for (let time = 0; time < 5; time += 1) again.push(await fetched(SONG));
  expect(again.map(({ localPort }) => localPort)).toEqual(again.map(() => song.localPort));
  const fastest = Math.min(...again.map(({ ms }) => ms));
  expect(fastest).toBeGreaterThan(95);
  expect(fastest).toBeLessThan(295);
});

it('shares the bandwidth among all connections', async () => {
  setNetwork({ roundTripMs: 1, megabitsPerSecond: 8 });
  const start = performance.now();
  await Promise.all(['a', 'b', 'c'].map((name) => fetched(noiseUrl(name, 200_000))));
  expect(performance.now() - start).toBeGreaterThan(590);
});

it('simulates TCP slow start on a new connection', async () => {
  setNetwork({ roundTripMs: 100, megabitsPerSecond: 1000 });
  // Three round trips until the first bytes, and three more until the window is large enough.
  expect((await fetched(noiseUrl('large', 200_000))).ms).toBeGreaterThan(595);
});

it("buffers little for clients that don't read", async () => {
  setNetwork({ roundTripMs: 1, megabitsPerSecond: 1000 });
  const message = await ask(noiseUrl('unread', 10_000_000));
  await delay(1000);
  setNetwork({ roundTripMs: 1, megabitsPerSecond: 0.1 });
  let bytes = 0;
  message.on('data', (chunk) => {
    bytes += chunk.length;
  });
  await delay(1000);
  message.destroy();
  expect(bytes).toBeGreaterThan(0);
  expect(bytes).toBeLessThan(1_000_000);
});
