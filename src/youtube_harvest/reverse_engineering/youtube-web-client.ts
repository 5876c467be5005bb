import { classifyHttpError, isHttpError } from '../../core/errors/classify-http-error';
import { HttpClient } from '../../core/http/http-client';
import { Logger } from '../../core/logging/logger';
import type { Clock } from '../../platform/clock';
import type { Http } from '../../platform/http';
import { CONSENT_COOKIE, YOUTUBE_ORIGIN, YoutubeApiClient } from './youtube-config';

const log = new Logger('YoutubeWebClient');

const DAY_MS = 86_400_000;
const TIMEOUT_MS = 5000;
/** Lists wait for the answer, and a server that is silent would hold up one after the other. */
const PAUSE_AFTER_SILENCE_MS = 600_000;
/** In a script of the site that is much smaller than its pages, which name the version too. */
const VERSION_SCRIPT = '/sw.js';
const VERSION = /INNERTUBE_(?:CONTEXT_)?CLIENT_VERSION["'\\:\s]+(\d[\d.]+\d)/;
/** What that script asks for. For some visitors only this names the version, among other texts without names. */
const VERSION_DATA = '/sw.js_data';
const VERSION_IN_DATA = /"(\d+\.20\d{6}\.[\d.]*\d)"/;

/**
 * The site's client for desktop browsers, in the version that the site has today. Some months after a version came out,
 * the site ends its lists early and refuses its searches.
 */
export class YoutubeWebClient {
  readonly #http: HttpClient;
  readonly #clock: Clock;
  #current: YoutubeApiClient = YoutubeApiClient.web;
  #answer: Promise<void> = Promise.resolve();
  #asksAgainAtMs = Number.NEGATIVE_INFINITY;

  constructor(http: Http, clock: Clock) {
    this.#http = new HttpClient(http, { connectTimeoutMs: TIMEOUT_MS, receiveTimeoutMs: TIMEOUT_MS });
    this.#clock = clock;
  }

  /** In the version that was heard of last. */
  get current(): YoutubeApiClient {
    return this.#current;
  }

  /** Asks the site for its version, once a day. Lists wait for it. It never fails: the last known version serves on. */
  update(): Promise<void> {
    const now = this.#clock.elapsedMs();
    if (now >= this.#asksAgainAtMs) {
      this.#asksAgainAtMs = now + DAY_MS;
      this.#answer = this.#ask();
    }
    return this.#answer;
  }

  async #ask(): Promise<void> {
    const startMs = this.#clock.elapsedMs();
    try {
      const { body } = await this.#http.get(YOUTUBE_ORIGIN + VERSION_SCRIPT, { headers: { Cookie: CONSENT_COOKIE } });
      const version = VERSION.exec(body)?.[1] ?? (await this.#askForData(startMs + TIMEOUT_MS));
      this.#current = { ...YoutubeApiClient.web, version };
    } catch (error) {
      log.warning(`The version of YouTube's client is not known: ${error}`);
      const isSilent = isHttpError(error) && classifyHttpError(error).kind === 'timeout';
      this.#asksAgainAtMs = this.#clock.elapsedMs() + (isSilent ? PAUSE_AFTER_SILENCE_MS : 0);
    }
  }

  /** Lists wait no longer for both answers than for one. */
  async #askForData(untilMs: number): Promise<string> {
    const leftMs = Math.max(1, untilMs - this.#clock.elapsedMs());
    const { body } = await this.#http.get(YOUTUBE_ORIGIN + VERSION_DATA, {
      headers: { Cookie: CONSENT_COOKIE, Referer: YOUTUBE_ORIGIN + VERSION_SCRIPT },
      connectTimeoutMs: leftMs,
      receiveTimeoutMs: leftMs,
    });
    const version = VERSION_IN_DATA.exec(body)?.[1];
    if (!version) throw new Error(`Neither ${VERSION_SCRIPT} nor ${VERSION_DATA} names a version`);
    return version;
  }
}
