import { RpcTarget } from 'capnweb';
import type { Databases, OpenDatabaseOptions, SqlDatabase } from '../src/platform/database';
import type { FolderAccess } from './folder-access';

// Placeholder until the real one lands (Data A replaces this whole file).
export class HostDatabases extends RpcTarget implements Databases {
  readonly #access: FolderAccess;

  constructor(access: FolderAccess) {
    super();
    this.#access = access;
  }

  async open(options: OpenDatabaseOptions): Promise<SqlDatabase> {
    throw new Error(`Not there yet: ${this.#access.check(options.folder)}`);
  }
}
