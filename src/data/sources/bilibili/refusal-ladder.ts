import type { Clock } from '../../../platform/clock';
import { SourceIds } from '../../models/source-ids';
import type { LoadAccountHeaders, RequestHeaders } from '../capabilities';
import type { BilibiliApiException } from '../source-api-exception';
import type { BilibiliApi } from './bilibili-api';
import { BANNED, isDistrusted, isRateLimited } from './bilibili-request';

/** The service doesn't tell how long it limits a visitor. */
const VISITOR_WAITS_MS = 600_000;

type Way<T> = () => Promise<T>;

/** Asks on one of the service's paths. */
export type AskOnPath<T> = (api: BilibiliApi, authHeaders: RequestHeaders | null) => Promise<T>;

/** After each of them a ban may be over. One that is not will last for a while. */
export const banWaits = (): number[] => [1500, 3000];

export interface BilibiliAccess {
  readonly authHeaders?: RequestHeaders | null;
  /** In place of `authHeaders`, for what visitors may ask as long as the service lets them. */
  readonly loadLogin?: LoadAccountHeaders;
  /** What is left of `banWaits`. All requests for one wish of the person share them. */
  readonly waitsMs?: number[];
  readonly isWanted?: () => boolean;
  readonly isOneOfMany?: boolean;
}

/** Leads past the service's risk control, which refuses some paths and visitors while it lets others through. */
export class RefusalLadder {
  readonly #api: BilibiliApi;
  readonly #clock: Clock;
  #visitorWaitsUntilMs = 0;
  /** A ban has outlasted the waits, and nothing was answered since. */
  #isBanLasting = false;
  #newcomer: { readonly api: BilibiliApi; readonly untilMs: number } | null = null;

  constructor(api: BilibiliApi, clock: Clock) {
    this.#api = api;
    this.#clock = clock;
  }

  /** The paths answer alike, and the first is the usual one. */
  async ask<T>(paths: readonly [AskOnPath<T>, ...AskOnPath<T>[]], access: BilibiliAccess = {}): Promise<T> {
    const { isWanted = () => true } = access;
    const banned: Way<T>[] = [];
    const ways = this.#ways(paths, access, banned);
    let refusal: BilibiliApiException | undefined;
    for (let way = await ways.next(); !way.done && (!refusal || isWanted()); way = await ways.next(refusal)) {
      try {
        const answer = await way.value();
        this.#isBanLasting = false;
        return answer;
      } catch (error) {
        if (!isRateLimited(error)) throw error;
        refusal = error;
        if (error.numericCode === BANNED) banned.push(way.value);
      }
    }
    throw refusal;
  }

  /** From the first to the last. Each is taken when the one before was refused. */
  async *#ways<T>(
    paths: readonly [AskOnPath<T>, ...AskOnPath<T>[]],
    { authHeaders = null, loadLogin, waitsMs = [], isOneOfMany = false }: BilibiliAccess,
    banned: Way<T>[],
  ): AsyncGenerator<Way<T>, void, BilibiliApiException> {
    const [usualPath] = paths;
    const isVisitorLimited = this.#clock.elapsedMs() < this.#visitorWaitsUntilMs;
    const known = loadLogin && isVisitorLimited ? await loadLogin(SourceIds.bilibili) : authHeaders;
    let distrust: BilibiliApiException | null = null;
    for (const path of paths) {
      const refusal = yield () => path(this.#api, known);
      distrust ??= isDistrusted(refusal) ? refusal : null;
      // A login that is refused as well doesn't come first the next time.
      if (loadLogin) this.#visitorWaitsUntilMs = known ? 0 : this.#clock.elapsedMs() + VISITOR_WAITS_MS;
    }
    if (known) {
      // One account may be distrusted where everybody else gets through.
      if (distrust) yield () => usualPath(this.#api, null).catch(() => Promise.reject(distrust));
    } else if (loadLogin) {
      const login = await loadLogin(SourceIds.bilibili);
      if (login) {
        // What visitors are told, to log in, would be no help from here on.
        banned.length = 0;
        yield () => usualPath(this.#api, login);
      } else if (distrust) {
        yield () => this.#askAsNewcomer(usualPath);
      }
    }
    if (isOneOfMany && this.#isBanLasting) return;
    for (const way of [...banned, ...banned]) {
      const waitMs = waitsMs.shift();
      if (waitMs === undefined) return;
      await this.#clock.delay(waitMs);
      yield way;
      this.#isBanLasting = waitsMs.length === 0;
    }
  }

  /** With other cookies, which are kept if they work. Whoever changes them often looks like a script. */
  async #askAsNewcomer<T>(path: AskOnPath<T>): Promise<T> {
    const nowMs = this.#clock.elapsedMs();
    if (!this.#newcomer || nowMs >= this.#newcomer.untilMs) {
      this.#newcomer = { api: this.#api.forNewcomer(), untilMs: nowMs + VISITOR_WAITS_MS };
    }
    const { api } = this.#newcomer;
    const answer = await path(api, null);
    this.#api.takeCookiesOf(api);
    return answer;
  }
}
