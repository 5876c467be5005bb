import { SourceIds } from '../../models/source-ids';
import type { LoadAccountHeaders, RequestHeaders } from '../capabilities';
import { isRateLimited } from './bilibili-request';

/** Asks as a visitor until the service limits that, and from then on with the person's login, if there is one. */
export class LoginWhenLimited {
  #isVisitorLimited = false;

  async ask<T>(
    request: (authHeaders: RequestHeaders | null) => Promise<T>,
    loadLogin: LoadAccountHeaders = async () => null,
  ): Promise<T> {
    const known = this.#isVisitorLimited ? await loadLogin(SourceIds.bilibili) : null;
    try {
      return await request(known);
    } catch (error) {
      if (!isRateLimited(error)) throw error;
      // A login that is refused as well doesn't come first the next time.
      this.#isVisitorLimited = known === null;
      const login = known === null ? await loadLogin(SourceIds.bilibili) : null;
      if (login === null) throw error;
      return request(login);
    }
  }
}
