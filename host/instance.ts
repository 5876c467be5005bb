import { createHash } from 'node:crypto';
import { lstatSync, mkdirSync, statSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';

/** In bytes. Longer ones are cut by the system, and two folders would share one. */
const LONGEST_SOCKET_PATH = 100;

/** What a later start wants of the first: its window, or its lyrics window. */
export type Wish = 'window' | 'lyrics';

type Greet = (wish: Wish) => string | null | Promise<string>;

export interface Instance {
  /** Leaves the data folder to the next one. */
  close(): void;
}

/**
 * One host for each data folder. The first start listens on a local socket. A later one finds it there and gets
 * what `greet` answers; while that is null, because the first one is ending, it waits for the end and takes over.
 */
export async function claimInstance(dataFolder: string, greet: Greet): Promise<Instance | string> {
  const path = socketPath(dataFolder);
  const visitors = new Set<Socket>();
  const server = createServer((socket) => {
    socket.on('error', () => {});
    visitors.add(socket.once('close', () => visitors.delete(socket)));
    socket.once('data', async (wish) => {
      const greeting = await greet(String(wish) === 'lyrics' ? 'lyrics' : 'window');
      if (greeting !== null) socket.end(greeting);
    });
  });
  const close = () => {
    server.close();
    for (const socket of visitors) socket.destroy();
  };
  if (await listen(server, path)) return { close };
  const greeting = await askInstance(dataFolder, 'window');
  if (greeting) return greeting;
  // Left behind by a host that was killed.
  await rm(path, { force: true });
  return claimInstance(dataFolder, greet);
}

/** Where only its owner can write, or somebody else could listen there and answer in QOR's place. */
function socketPath(dataFolder: string): string {
  const name = createHash('sha256').update(dataFolder).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\qor-${name}`;
  const path = join(dataFolder, 'instance.sock');
  const isUsable = Buffer.byteLength(path) <= LONGEST_SOCKET_PATH && !isOpenToOthers(dataFolder);
  return isUsable ? path : join(ownTemporaryFolder(), `${name}.sock`);
}

function ownTemporaryFolder(): string {
  const { uid } = userInfo();
  const folder = join(tmpdir(), `qor-${uid}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (lstatSync(folder).uid !== uid || isOpenToOthers(folder)) {
    throw new Error(`Others can write to the folder ${folder}, which QOR needs for itself. It must be deleted.`);
  }
  return folder;
}

function isOpenToOthers(folder: string): boolean {
  const mode = statSync(folder, { throwIfNoEntry: false })?.mode ?? 0;
  return (mode & 0o022) !== 0;
}

function listen(server: Server, path: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false);
      else reject(error);
    });
    server.listen(path, () => resolve(true));
  });
}

/** The greeting of the host of that folder; empty when there is none. */
export function askInstance(dataFolder: string, wish: Wish): Promise<string> {
  return new Promise((resolve) => {
    let greeting = '';
    const socket = connect(socketPath(dataFolder)).setEncoding('utf8');
    socket.write(wish);
    socket.on('data', (text) => {
      greeting += text;
    });
    socket.on('error', () => {});
    socket.once('close', () => resolve(greeting));
  });
}
