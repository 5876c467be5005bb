import { once } from 'node:events';
import { WebSocket } from 'ws';
import { socketTransport } from '../../../host/server/socket-transport';
import { reachHost } from '../../../src/platform/bridge';
import type { HostPlatform } from '../../../src/platform/platform';
import { BRIDGE_PATH } from '../../../src/platform/window-seat';

/** Takes the page's place at the host that has printed this address. */
export async function connectAsPage(address: string): Promise<{ host: HostPlatform; socket: WebSocket }> {
  const { origin, search } = new URL(address);
  const socket = new WebSocket(origin + BRIDGE_PATH + search, { origin });
  await once(socket, 'open');
  return { host: await reachHost(socketTransport(socket)), socket };
}
