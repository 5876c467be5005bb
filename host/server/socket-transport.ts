import type { WebSocket } from 'ws';
import { BridgeTransport } from '../../src/platform/bridge-transport';

/** The host's end of the bridge. */
export function socketTransport(socket: WebSocket): BridgeTransport {
  const transport = new BridgeTransport({
    send: (text) => socket.send(text, () => {}),
    close: () => socket.close(),
  });
  socket.on('message', (data) => transport.take(data.toString()));
  socket.once('close', () => transport.end());
  socket.on('error', () => socket.terminate());
  return transport;
}
