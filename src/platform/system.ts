import type { Subscription } from './subscription';

export interface SystemInformation {
  readonly version: string;
  /** "owner/name" on GitHub, where new versions appear; null for a build that names none. */
  readonly repository: string | null;
  readonly pathSeparator: '/' | '\\';
}

/** Where the chooser offers to start. */
export interface Place {
  readonly kind: 'home' | 'music' | 'downloads' | 'drive';
  readonly path: string;
}

export interface FolderEntry {
  readonly name: string;
  readonly path: string;
  /** Of a link, what it leads to. */
  readonly kind: 'folder' | 'file';
}

export interface FolderListing {
  readonly path: string;
  /** Null at the top. */
  readonly parent: string | null;
  /** By name, the folders first; without the hidden ones. */
  readonly entries: readonly FolderEntry[];
}

export interface System {
  information(): Promise<SystemInformation>;
  residentMemoryBytes(): Promise<number>;
  /** What the host has to say in the log. */
  onWarning(listener: (text: string) => void): Promise<Subscription>;
  /** The addresses of a host name; fails when there are none or the time is over. */
  lookUpHost(name: string, timeoutMs: number): Promise<string[]>;
  /** Opens an http or https address in the person's browser. False for any other. */
  openLink(url: string): Promise<boolean>;
  /** Those that this machine has. */
  places(): Promise<Place[]>;
  /** What a folder holds, for the chooser. "~" and paths that are not absolute start at the person's home. */
  browse(path: string): Promise<FolderListing>;
  /** For the chooser, where `Files` may not work yet. Answers its path; one that is there already is as good. */
  createFolder(parent: string, name: string): Promise<string>;
  /** The person picked it: from now on `Files` works there, also after a restart. */
  grantAccess(path: string): Promise<void>;
}
