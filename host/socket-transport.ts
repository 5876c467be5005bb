import type { RpcTransport } from 'capnweb';
import type { WebSocket } from 'ws';
import { MessageQueue } from './message-queue';

/** The host's end of the bridge. */
export class SocketTransport implements RpcTransport {
  readonly #socket: WebSocket;
  readonly #messages = new MessageQueue();

  constructor(socket: WebSocket) {
    this.#socket = socket;
    socket.on('message', (data) => this.#messages.push(data.toString()));
    socket.once('close', () => this.#messages.end(new Error('The page has gone')));
    socket.on('error', () => socket.terminate());
  }

  send(message: string): void {
    this.#socket.send(message, () => {});
  }

  receive(): Promise<string> {
    return this.#messages.next();
  }

  abort(): void {
    this.#socket.close();
  }
}
