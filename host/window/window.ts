import { type ChildProcess, spawn } from 'node:child_process';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';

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
  // By itself the browser names only languages that it has a language pack for. English is for whom QOR has no other.
  `--accept-lang=${new Intl.DateTimeFormat().resolvedOptions().locale},en`,
  '--remote-debugging-pipe',
];

const ENDS_WITHIN_MS = 3000;

/** Where the window begins, and the cookie that its browser needs there. */
export interface WindowEntry {
  readonly address: string;
  readonly cookie: { readonly name: string; readonly value: string };
}

/** The answer to the command of that id, or an event. */
interface BrowserMessage {
  readonly id?: number;
  readonly method?: string;
  readonly params?: { readonly targetId?: string; readonly targetInfo?: { targetId: string; type: string } };
}

/** QOR's own window: a browser without its frame, with a profile of its own. */
export class AppWindow {
  /** Tells whether there ever was a window. */
  readonly closed: Promise<boolean>;
  readonly hasCookie: Promise<void>;
  readonly #browser: ChildProcess;
  readonly #pages = new Set<string>();
  readonly #answers = new Map<number, () => void>();
  #lastCommand = 0;

  constructor(program: string, { address, cookie }: WindowEntry, dataFolder: string) {
    const flags = [...FLAGS, `--user-data-dir=${join(dataFolder, 'window')}`, `--app=${address}`];
    // Chromium does not start as root inside its sandbox, and warns in a bar when it is started without one.
    if (process.getuid?.() === 0) flags.push('--no-sandbox', '--test-type');
    // The pipes 3 and 4 are the browser's remote control: nobody else can reach them.
    this.#browser = spawn(program, flags, { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] });
    let wasOpen = false;
    this.closed = new Promise((resolve) => {
      this.#browser.once('error', () => resolve(wasOpen));
      this.#browser.once('exit', () => resolve(wasOpen));
    });
    this.#listen(({ id = 0, method, params = {} }) => {
      this.#answers.get(id)?.();
      this.#answers.delete(id);
      if (method === 'Target.targetCreated' && params.targetInfo?.type === 'page') {
        wasOpen = true;
        this.#pages.add(params.targetInfo.targetId);
      }
      const isLast = method === 'Target.targetDestroyed' && this.#pages.delete(params.targetId ?? '');
      // Some systems keep a browser without windows.
      if (isLast && this.#pages.size === 0) this.#tell('Browser.close');
    });
    this.hasCookie = this.#tell('Storage.setCookies', {
      cookies: [{ ...cookie, url: address, path: '/', httpOnly: true, sameSite: 'Strict' }],
    });
    this.#tell('Target.setDiscoverTargets', { discover: true });
  }

  /** Brings it in front of other windows. */
  show(): void {
    const [targetId] = this.#pages;
    if (targetId) this.#tell('Target.activateTarget', { targetId });
  }

  async close(): Promise<void> {
    this.#tell('Browser.close');
    const timer = setTimeout(() => this.#browser.kill('SIGKILL'), ENDS_WITHIN_MS);
    await this.closed;
    clearTimeout(timer);
  }

  /** Resolves when the browser has answered. */
  #tell(method: string, params: object = {}): Promise<void> {
    this.#lastCommand += 1;
    const id = this.#lastCommand;
    (this.#browser.stdio[3] as Writable).write(`${JSON.stringify({ id, method, params })}\0`);
    return new Promise((resolve) => {
      this.#answers.set(id, resolve);
    });
  }

  #listen(onMessage: (message: BrowserMessage) => void): void {
    const [, , , commands, events] = this.#browser.stdio;
    // A browser that ends breaks its pipes; `closed` tells of it.
    commands?.on('error', () => {});
    events?.on('error', () => {});
    let rest = '';
    (events as Readable).setEncoding('utf8').on('data', (text: string) => {
      const messages = (rest + text).split('\0');
      rest = messages.pop() ?? '';
      for (const message of messages) onMessage(JSON.parse(message));
    });
  }
}
