import { version } from '../package.json';
import { findBrowser } from './find-browser';
import { createFolders } from './folders';
import { Machine } from './host-platform';
import { claimInstance } from './instance';
import type { StartOptions } from './options';
import type { RewriteUrl } from './outgoing';
import { fileKeyStore, loadKey, openKeyring } from './secret-key';
import { HostServer } from './server';
import type { LookUpHost } from './system';
import { AppWindow } from './window';

/** A reload takes less; a window that is gone for longer was closed. */
const RELOADS_WITHIN_MS = 5000;

export interface Surroundings {
  readonly pageFolder: string;
  readonly jobThreadFile: URL;
  readonly audioProcessFile: URL;
  readonly rewriteUrl?: RewriteUrl;
  readonly lookUpHost?: LookUpHost;
}

/** Runs until the window is closed or the process is told to end. */
export async function runHost(options: StartOptions, surroundings: Surroundings): Promise<void> {
  const folders = createFolders(options.dataFolder);
  const activated = new Set<() => void>();
  let window: AppWindow | undefined;
  const instance = await claimInstance(folders.data, () => {
    void window?.show();
    for (const callback of activated) callback();
  });
  if (!instance) {
    console.log('QOR is running already.');
    return;
  }

  const ending = new Ending();
  const machine = new Machine({
    folders,
    systemName: options.usesMpv ? process.platform : 'android',
    audioEngine: options.usesMpv ? { processFile: surroundings.audioProcessFile } : null,
    version,
    jobThreadFile: surroundings.jobThreadFile,
    rewriteUrl: surroundings.rewriteUrl,
    lookUpHost: surroundings.lookUpHost,
    loadSecretKey: () => loadKey(() => openKeyring(folders.data), fileKeyStore(folders.data), console.warn),
    onActivate(callback) {
      activated.add(callback);
      return () => activated.delete(callback);
    },
  });
  const server = await HostServer.start({
    machine,
    pageFolder: surroundings.pageFolder,
    onPresence: (isPresent) => {
      if (window) ending.postpone(isPresent ? null : RELOADS_WITHIN_MS);
    },
  });

  const browser = options.opensWindow ? findBrowser() : null;
  if (browser) {
    window = new AppWindow(browser, server.guard.entrance, folders.data);
    void window.closed.then(() => ending.end());
  } else {
    if (options.opensWindow) console.log('No Chromium, Chrome, Edge or Brave was found to open a window with.');
    console.log(`Open QOR in a browser: ${server.guard.entrance}`);
  }

  await ending.reached;
  instance.close();
  await window?.close();
  await server.close();
}

/** Reached when the window has gone or a signal came. */
class Ending {
  readonly reached: Promise<void>;
  #timer: NodeJS.Timeout | undefined;
  end = () => {};

  constructor() {
    this.reached = new Promise((resolve) => {
      this.end = resolve;
    });
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, this.end);
  }

  /** Ends after a while; null calls it off. */
  postpone(afterMs: number | null): void {
    clearTimeout(this.#timer);
    if (afterMs !== null) this.#timer = setTimeout(this.end, afterMs);
  }
}
