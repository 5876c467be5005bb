import type { Clock } from '../../../platform/clock';
import { SourceIds } from '../../models/source-ids';
import type { LoadAccountHeaders, RequestHeaders } from '../capabilities';
import { isRateLimited } from './bilibili-request';

/** The service doesn't tell how long it limits a visitor. */
const VISITOR_WAITS_MS = 600_000;

/** Asks as a visitor. Once the service limits that, the person's login comes first for a while, if there is one. */
export class LoginWhenLimited {
  readonly #clock: Clock;
  #visitorWaitsUntilMs = 0;

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  async ask<T>(
    request: (authHeaders: RequestHeaders | null) => Promise<T>,
    loadLogin: LoadAccountHeaders = async () => null,
  ): Promise<T> {
    const isVisitorLimited = this.#clock.elapsedMs() < this.#visitorWaitsUntilMs;
    const known = isVisitorLimited ? await loadLogin(SourceIds.bilibili) : null;
    try {
      return await request(known);
    } catch (error) {
      if (!isRateLimited(error)) throw error;
      // A login that is refused as well doesn't come first the next time.
      this.#visitorWaitsUntilMs = known === null ? this.#clock.elapsedMs() + VISITOR_WAITS_MS : 0;
      const login = known === null ? await loadLogin(SourceIds.bilibili) : null;
      if (login === null) throw error;
      return request(login);
    }
  }
}
