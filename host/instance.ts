import { rm } from 'node:fs/promises';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { dirname, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { isOpenToOthers, nameFor, substitutePath } from './storage/own-temporary-folder';

/** In bytes. Longer ones are cut by the system, and two folders would share one. */
const LONGEST_SOCKET_PATH = 100;
/** A socket is there a moment before its host listens: until then it looks as one that a killed host left behind. */
const LISTENING_MS = 100;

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
  let refusal: unknown;
  for (const path of socketPaths(dataFolder)) {
    try {
      if (await listen(server, path)) return { close };
    } catch (error) {
      refusal = error;
      continue;
    }
    const greeting = await ask(path, 'window');
    if (greeting) return greeting;
    await removeLeftover(path);
    return claimInstance(dataFolder, greet);
  }
  throw refusal;
}

/**
 * The first of them that can be had: a memory stick's file system may hold no sockets. Only their owner can write
 * there, or somebody else could listen and answer in QOR's place.
 */
function* socketPaths(dataFolder: string): Generator<string> {
  if (process.platform === 'win32') {
    yield `\\\\.\\pipe\\qor-${nameFor(dataFolder)}`;
    return;
  }
  const path = join(dataFolder, 'instance.sock');
  if (Buffer.byteLength(path) <= LONGEST_SOCKET_PATH && !isOpenToOthers(dataFolder)) yield path;
  yield `${substitutePath(dataFolder)}.sock`;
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

/**
 * For the socket of a host that was killed. Another start may just have put its own in that place: so only one at a time
 * looks again and takes it away.
 */
async function removeLeftover(path: string): Promise<void> {
  // A pipe ends with its host.
  if (process.platform === 'win32') return;
  const turn = createServer();
  // No longer than the path itself may be.
  const turnPath = join(dirname(path), 'leftover.sock');
  if (await listen(turn, turnPath)) {
    await removeAbandoned(path).finally(() => turn.close());
  } else {
    await removeAbandoned(turnPath);
  }
}

async function removeAbandoned(path: string): Promise<void> {
  const wasRefused = await isRefused(path);
  await setTimeout(LISTENING_MS);
  if (wasRefused && (await isRefused(path))) await rm(path, { force: true });
}

function isRefused(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path, () => {
      resolve(false);
      socket.destroy();
    });
    socket.once('error', ({ code }: NodeJS.ErrnoException) => resolve(code !== 'ENOENT'));
  });
}

/** The greeting of the host of that folder; empty when there is none. */
export async function askInstance(dataFolder: string, wish: Wish): Promise<string> {
  for (const path of socketPaths(dataFolder)) {
    const greeting = await ask(path, wish);
    if (greeting) return greeting;
  }
  return '';
}

function ask(path: string, wish: Wish): Promise<string> {
  return new Promise((resolve) => {
    let greeting = '';
    const socket = connect(path).setEncoding('utf8');
    socket.write(wish);
    socket.on('data', (text) => {
      greeting += text;
    });
    socket.on('error', () => {});
    socket.once('close', () => resolve(greeting));
  });
}
