export interface ApplicationFolders {
  /** What belongs to the person and is worth a backup: the database, the logs. */
  readonly documents: string;
  /** What can be fetched again. */
  readonly cache: string;
  /** What may be gone at the next start. */
  readonly temporary: string;
  /** The folder that holds the others. */
  readonly data: string;
}

export interface FileEntry {
  readonly path: string;
  readonly name: string;
  readonly kind: 'file' | 'folder' | 'other';
  /** 0 for folders. */
  readonly size: number;
  readonly modified: Date;
}

/**
 * Files and folders of the machine. Paths are absolute and lie in the application's own folders or in
 * those that the person picked; anything else fails with the code "EACCES".
 * Every failure is an `Error` with the system's `code` ("ENOENT", "ENOSPC" …) and the `path`.
 */
export interface Files {
  folders(): Promise<ApplicationFolders>;

  /** False for a folder. */
  exists(path: string): Promise<boolean>;
  /** `exists` for many paths in one call, answers in the same order. */
  existing(paths: readonly string[]): Promise<boolean[]>;
  folderExists(path: string): Promise<boolean>;
  size(path: string): Promise<number>;

  readText(path: string): Promise<string>;
  /** As `readText`, in pieces. */
  streamText(path: string): Promise<ReadableStream<string>>;
  readBytes(path: string): Promise<Uint8Array>;
  /** Replaces the whole file or leaves it as it was. Megabytes cross the bridge much faster as a stream of pieces. */
  writeText(path: string, text: string | ReadableStream<string>): Promise<void>;
  /** Replaces the whole file or leaves it as it was. */
  writeBytes(path: string, bytes: Uint8Array): Promise<void>;
  appendText(path: string, text: string): Promise<void>;
  appendBytes(path: string, bytes: Uint8Array): Promise<void>;
  /** Returns when the file's content is on the disk. */
  flush(path: string): Promise<void>;
  /** Creates an empty file; false when something of that name is there already. */
  createExclusive(path: string): Promise<boolean>;

  rename(from: string, to: string): Promise<void>;
  copy(from: string, to: string): Promise<void>;
  hardLink(existing: string, created: string): Promise<void>;
  /** Deletes a file. A missing one is no failure: the answer tells whether there was one. */
  delete(path: string): Promise<boolean>;

  createFolder(path: string): Promise<void>;
  /** With everything in it. A missing folder is no failure. */
  deleteFolder(path: string): Promise<void>;
  /** False when the folder holds something or is missing. */
  deleteFolderIfEmpty(path: string): Promise<boolean>;
  list(path: string, options?: { recursive?: boolean }): Promise<FileEntry[]>;
}
