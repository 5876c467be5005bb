export interface SystemInformation {
  readonly version: string;
  readonly pathSeparator: '/' | '\\';
}

export interface FolderListing {
  readonly path: string;
  /** Null at the top. */
  readonly parent: string | null;
  readonly folders: readonly string[];
  readonly files: readonly string[];
}

export interface System {
  information(): Promise<SystemInformation>;
  residentMemoryBytes(): Promise<number>;
  /** The addresses of a host name; fails when there are none or the time is over. */
  lookUpHost(name: string, timeoutMs: number): Promise<string[]>;
  /** Opens an http or https address in the person's browser; refuses any other. */
  openLink(url: string): Promise<void>;
  /** What a folder holds, for the chooser; the person's home folder without a path. */
  browse(path?: string): Promise<FolderListing>;
  /** The person picked it: from now on `Files` works there, also after a restart. */
  grantAccess(path: string): Promise<void>;
}
