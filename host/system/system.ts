import { sep } from 'node:path';
import { RpcTarget } from 'capnweb';
import type { Subscription } from '../../src/platform/subscription';
import type { FolderListing, Place, System, SystemInformation } from '../../src/platform/system';
import type { FolderAccess } from '../storage/folder-access';
import { browse, createFolder, places } from './browse';
import { type LookUpHost, lookUpHost } from './look-up-host';
import { openLink } from './open-link';
import type { Warnings } from './warnings';

export interface SystemOptions {
  readonly version: string;
  readonly repository: string | null;
  readonly access: FolderAccess;
  readonly warnings: Warnings;
  readonly lookUpHost?: LookUpHost | undefined;
}

export class HostSystem extends RpcTarget implements System {
  readonly #options: SystemOptions;

  constructor(options: SystemOptions) {
    super();
    this.#options = options;
  }

  async information(): Promise<SystemInformation> {
    const { version, repository } = this.#options;
    return { version, repository, pathSeparator: sep };
  }

  async residentMemoryBytes(): Promise<number> {
    return process.memoryUsage.rss();
  }

  async onWarning(listener: (text: string) => void): Promise<Subscription> {
    return this.#options.warnings.listen(listener);
  }

  lookUpHost(name: string, timeoutMs: number): Promise<string[]> {
    return (this.#options.lookUpHost ?? lookUpHost)(name, timeoutMs);
  }

  openLink(url: string): Promise<boolean> {
    return openLink(url);
  }

  places(): Promise<Place[]> {
    return places();
  }

  browse(path: string): Promise<FolderListing> {
    return browse(path);
  }

  createFolder(parent: string, name: string): Promise<string> {
    return createFolder(parent, name);
  }

  grantAccess(path: string): Promise<void> {
    return this.#options.access.grant(path);
  }
}
