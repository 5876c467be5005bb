import { Resolver } from 'node:dns/promises';
import { readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, resolve, sep } from 'node:path';
import { RpcTarget } from 'capnweb';
import type { FolderListing, System, SystemInformation } from '../../src/platform/system';
import type { FolderAccess } from '../storage/folder-access';
import { openLink } from './open-link';

export type LookUpHost = (name: string, timeoutMs: number) => Promise<string[]>;

export interface SystemOptions {
  readonly version: string;
  readonly access: FolderAccess;
  readonly lookUpHost?: LookUpHost | undefined;
}

export class HostSystem extends RpcTarget implements System {
  readonly #options: SystemOptions;

  constructor(options: SystemOptions) {
    super();
    this.#options = options;
  }

  async information(): Promise<SystemInformation> {
    return { version: this.#options.version, pathSeparator: sep };
  }

  async residentMemoryBytes(): Promise<number> {
    return process.memoryUsage.rss();
  }

  lookUpHost(name: string, timeoutMs: number): Promise<string[]> {
    return (this.#options.lookUpHost ?? lookUpHost)(name, timeoutMs);
  }

  openLink(url: string): Promise<void> {
    return openLink(url);
  }

  async browse(path = homedir()): Promise<FolderListing> {
    const folder = resolve(path);
    const entries = (await readdir(folder, { withFileTypes: true })).filter((entry) => !entry.name.startsWith('.'));
    const names = (kept: typeof entries) => kept.map((entry) => entry.name).sort((a, b) => a.localeCompare(b));
    return {
      path: folder,
      parent: dirname(folder) === folder ? null : dirname(folder),
      folders: names(entries.filter((entry) => entry.isDirectory())),
      files: names(entries.filter((entry) => entry.isFile())),
    };
  }

  grantAccess(path: string): Promise<void> {
    return this.#options.access.grant(path);
  }
}

/** Asks the name servers themselves: the system's own look-up can't be cancelled and blocks a thread. */
async function lookUpHost(name: string, timeoutMs: number): Promise<string[]> {
  const resolver = new Resolver({ timeout: timeoutMs, tries: 1 });
  const timer = setTimeout(() => resolver.cancel(), timeoutMs);
  try {
    return await Promise.any([resolver.resolve4(name), resolver.resolve6(name)]);
  } finally {
    clearTimeout(timer);
  }
}
