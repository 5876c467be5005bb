import { RpcTarget } from 'capnweb';
import type { ApplicationFolders } from '../src/platform/files';
import type { HostPlatform } from '../src/platform/platform';
import { HostDatabases } from './database';
import { HostFiles } from './files';
import { FolderAccess } from './folder-access';
import { HostHttp } from './http';
import { HostMedia, MediaRelay } from './media';
import { Outgoing, type RewriteUrl } from './outgoing';
import { HostSecrets } from './secrets';
import { HostSystem, type LookUpHost } from './system';
import { HostWorkers } from './workers';

export interface MachineOptions {
  readonly folders: ApplicationFolders;
  readonly platform: string;
  readonly version: string;
  /** Loads the key that encrypts the secrets. */
  readonly loadSecretKey: () => Promise<Buffer>;
  /** The built file that runs a job on a worker thread. */
  readonly jobThreadFile: URL;
  readonly onActivate: (callback: () => void) => () => void;
  readonly rewriteUrl?: RewriteUrl | undefined;
  readonly lookUpHost?: LookUpHost | undefined;
}

/** What all pages of one host share. */
export class Machine {
  readonly media: MediaRelay;
  readonly #options: MachineOptions;
  readonly #access: FolderAccess;
  readonly #outgoing: Outgoing;
  readonly #secrets: HostSecrets;

  constructor(options: MachineOptions) {
    this.#options = options;
    this.#access = new FolderAccess(options.folders.data);
    this.#outgoing = new Outgoing(options.rewriteUrl);
    this.#secrets = new HostSecrets(options.folders.data, options.loadSecretKey);
    this.media = new MediaRelay(this.#outgoing, this.#access);
  }

  /** What one page is lent. Disposing it ends all that the page left running. */
  lend(mediaBaseUrl: string): LentPlatform {
    const { folders, platform, version, lookUpHost, onActivate, jobThreadFile } = this.#options;
    return new LentPlatform({
      files: new HostFiles(folders, this.#access),
      databases: new HostDatabases(this.#access),
      http: new HostHttp(this.#outgoing),
      media: new HostMedia(this.media, mediaBaseUrl),
      secrets: this.#secrets,
      workers: new HostWorkers(jobThreadFile),
      system: new HostSystem({ platform, version, access: this.#access, lookUpHost, onActivate }),
    });
  }
}

/** The root object of the bridge: its members are getters, for only those can be reached from the page. */
export class LentPlatform extends RpcTarget implements HostPlatform {
  readonly #parts: HostPlatform;

  constructor(parts: HostPlatform) {
    super();
    this.#parts = parts;
  }

  get files() {
    return this.#parts.files;
  }

  get databases() {
    return this.#parts.databases;
  }

  get http() {
    return this.#parts.http;
  }

  get media() {
    return this.#parts.media;
  }

  get secrets() {
    return this.#parts.secrets;
  }

  get workers() {
    return this.#parts.workers;
  }

  get system() {
    return this.#parts.system;
  }

  [Symbol.dispose](): void {
    for (const part of Object.values(this.#parts) as Partial<Disposable>[]) part[Symbol.dispose]?.();
  }
}
