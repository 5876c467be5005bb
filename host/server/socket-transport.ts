import type { WebSocket } from 'ws';
import { BridgeTransport } from '../../src/platform/bridge-transport';
import { SEAT_LEFT } from '../../src/platform/window-seat';

/** The host's end of the bridge. One that had another socket before goes on over this one. */
export function socketTransport(socket: WebSocket, transport = new BridgeTransport()): BridgeTransport {
  transport.connect({
    send: (text) => socket.send(text, () => {}),
    close: () => socket.close(SEAT_LEFT),
  });
  socket.on('message', (data) => transport.take(data.toString()));
  socket.on('error', () => socket.terminate());
  return transport;
}
