import { createHash } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';

/** Longer ones are cut by the system, and two folders would share one. */
const LONGEST_SOCKET_PATH = 100;

/**
 * One host for each data folder. The first start listens on a local socket; a later one finds it there, asks for
 * the window and ends.
 */
export async function claimInstance(dataFolder: string, onActivate: () => void): Promise<Server | null> {
  const path = socketPath(dataFolder);
  const server = createServer((socket) => {
    socket.on('error', () => {});
    socket.end('ok');
    onActivate();
  });
  if (await listen(server, path)) return server;
  if (await isAnswered(path)) return null;
  // Left behind by a host that was killed.
  await rm(path, { force: true });
  return (await listen(server, path)) ? server : null;
}

function socketPath(dataFolder: string): string {
  const name = createHash('sha256').update(dataFolder).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\qor-${name}`;
  const path = join(dataFolder, 'instance.sock');
  return path.length <= LONGEST_SOCKET_PATH ? path : join(tmpdir(), `qor-${userInfo().uid}-${name}.sock`);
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

function isAnswered(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path);
    socket.once('data', () => resolve(true));
    socket.once('error', () => resolve(false));
    socket.once('close', () => resolve(false));
  });
}
