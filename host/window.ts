import { type ChildProcess, spawn } from 'node:child_process';
import { join } from 'node:path';
import type { Writable } from 'node:stream';

const FLAGS = [
  // Music plays on while the window is hidden, and starts without a click after a restart.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--autoplay-policy=no-user-gesture-required',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  // The host keeps the pictures itself, and each start has a new address.
  '--disk-cache-size=33554432',
  '--remote-debugging-pipe',
];

const ENDS_WITHIN_MS = 3000;

/** QOR's own window: a browser without its frame, with a profile of its own. */
export class AppWindow {
  readonly #browser: ChildProcess;
  readonly closed: Promise<void>;
  #lastCommand = 0;

  constructor(program: string, address: string, dataFolder: string) {
    const flags = [...FLAGS, `--user-data-dir=${join(dataFolder, 'window')}`, `--app=${address}`];
    // Chromium does not start as root inside its sandbox.
    if (process.getuid?.() === 0) flags.push('--no-sandbox');
    // The pipes 3 and 4 are the browser's remote control: nobody else can reach them.
    this.#browser = spawn(program, flags, { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] });
    this.#browser.stdio[4]?.on('error', () => {});
    this.#browser.stdio[3]?.on('error', () => {});
    this.closed = new Promise((resolve) => {
      this.#browser.once('error', () => resolve());
      this.#browser.once('exit', () => resolve());
    });
  }

  /** Brings it in front of other windows. */
  async show(): Promise<void> {
    const { targetInfos } = await this.#command<{ targetInfos: { targetId: string; type: string }[] }>(
      'Target.getTargets',
    );
    const page = targetInfos.find(({ type }) => type === 'page');
    if (page) await this.#command('Target.activateTarget', { targetId: page.targetId });
  }

  async close(): Promise<void> {
    if (this.#browser.exitCode !== null || this.#browser.signalCode !== null) return;
    this.#write('Browser.close');
    const timer = setTimeout(() => this.#browser.kill('SIGKILL'), ENDS_WITHIN_MS);
    await this.closed;
    clearTimeout(timer);
  }

  #write(method: string, parameters: object = {}): number {
    this.#lastCommand += 1;
    const message = JSON.stringify({ id: this.#lastCommand, method, params: parameters });
    (this.#browser.stdio[3] as Writable).write(`${message}\0`);
    return this.#lastCommand;
  }

  #command<R>(method: string, parameters?: object): Promise<R> {
    const id = this.#write(method, parameters);
    const answers = this.#browser.stdio[4];
    return new Promise((resolve) => {
      let rest = '';
      const read = (chunk: Buffer) => {
        const messages = (rest + chunk.toString()).split('\0');
        rest = messages.pop() ?? '';
        for (const message of messages) {
          const answer = JSON.parse(message) as { id?: number; result: R };
          if (answer.id !== id) continue;
          answers?.off('data', read);
          resolve(answer.result);
        }
      };
      answers?.on('data', read);
    });
  }
}
