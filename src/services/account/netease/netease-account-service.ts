import * as v from 'valibot';
import type { HttpClient, HttpFields } from '../../../core/http/http-client';
import { Logger } from '../../../core/logging/logger';
import { SourceIds } from '../../../data/models/source-ids';
import type { AccountUpdate } from '../../../data/repositories/account-repository';
import { count, text } from '../../../data/sources/answer-fields';
import type { RequestHeaders } from '../../../data/sources/capabilities';
import { refusalOf } from '../../../data/sources/netease/netease-api';
import {
  NETEASE_EAPI_ORIGIN,
  NETEASE_ORIGIN,
  NETEASE_QR_LOGIN_TYPE,
  NETEASE_VISITOR_COOKIE,
} from '../../../data/sources/netease/netease-config';
import { NeteaseCrypto } from '../../../data/sources/netease/netease-crypto';
import { SourceHttpPolicy } from '../../../data/sources/source-http-policy';
import type { Clock } from '../../../platform/clock';
import type { Http, HttpTextResponse } from '../../../platform/http';
import type { Stream } from '../../../state/stream';
import { type AccountAnswer, AccountService } from '../account-service';
import { parseCookieText, parseSetCookieHeaders } from '../cookies';
import {
  MISSING_COOKIES,
  type QrCodeData,
  type QrCodePollResult,
  QrCodeRefusal,
  type QrLogin,
  QrPoll,
} from '../login/qr-login';
import { readJson } from '../read-json';
import { type LoginStores, StoredLogin } from '../stored-login';
import {
  type NeteaseCredentials,
  neteaseCredentialsFormat,
  neteaseCredentialsOf,
  toCookieString,
} from './netease-credentials';

const log = new Logger('NeteaseAccountService');

const QR_EXPIRED = 800;
const QR_SCANNED = 802;
const QR_CONFIRMED = 803;
const QR_TOO_RISKY = [8810, 8821];

const id = v.nullish(v.pipe(v.union([v.number(), v.string()]), v.transform(String)));
const qrCodeSchema = v.object({ code: count, unikey: text, message: text });
const pollSchema = v.object({ code: count, cookie: text, message: text });
const statusSchema = v.object({
  code: v.number(),
  account: v.nullish(v.object({ id })),
  profile: v.nullish(
    v.object({ userId: id, nickname: v.nullish(v.string()), avatarUrl: v.nullish(v.string()), vipType: count }),
  ),
});

export class NeteaseAccountService extends AccountService<NeteaseCredentials> implements QrLogin {
  readonly #client: HttpClient;
  readonly #clock: Clock;

  constructor(http: Http, stores: LoginStores) {
    super(new StoredLogin(neteaseCredentialsFormat, stores, log), log);
    const extraHeaders = { Cookie: NETEASE_VISITOR_COOKIE };
    this.#client = SourceHttpPolicy.createApiClient(http, SourceIds.netease, { extraHeaders });
    this.#clock = stores.clock;
  }

  async getAuthCookieString(): Promise<string | null> {
    const credentials = await this.login.loadIfReadable();
    return credentials && toCookieString(credentials);
  }

  async getAuthHeaders(): Promise<RequestHeaders | null> {
    const cookie = await this.getAuthCookieString();
    return cookie === null ? null : SourceHttpPolicy.neteaseAuthHeaders(cookie);
  }

  async generateQrCode(): Promise<QrCodeData> {
    const { code, unikey, message } = readJson(qrCodeSchema, await this.#postToQrApi('unikey'));
    if (code !== 200 || !unikey) throw new QrCodeRefusal(`Failed to generate QR code: ${message || code}`);
    return { url: `${NETEASE_ORIGIN}/login?codekey=${unikey}`, qrcodeKey: unikey };
  }

  pollQrCodeStatus(unikey: string): Stream<QrCodePollResult> {
    const ask = (isCancelled: () => boolean) => this.#askAboutQrCode(unikey, isCancelled);
    return new QrPoll({ intervalMs: 3000, maximumAttempts: 60, ask }, this.#clock, log);
  }

  protected override withUser(credentials: NeteaseCredentials, { userId = null }: AccountUpdate): NeteaseCredentials {
    return { ...credentials, userId };
  }

  protected async askAbout(credentials: NeteaseCredentials): Promise<AccountAnswer> {
    const options = { headers: SourceHttpPolicy.neteaseAuthHeaders(toCookieString(credentials)) };
    const response = await this.#client
      .get(`${NETEASE_ORIGIN}/api/nuser/account/get`, options)
      .catch(() => this.#client.postForm(`${NETEASE_ORIGIN}/api/w/nuser/account/get`, {}, options));
    const { code, account, profile } = readJson(statusSchema, response);
    if (code !== 200) return { status: refusalOf(code).kind === 'loginRequired' ? 'invalid' : 'error' };
    if (!profile) return { status: 'invalid' };
    const { userId, nickname, avatarUrl, vipType } = profile;
    return {
      status: 'valid',
      user: { userId: userId ?? account?.id, userName: nickname, avatarUrl, isVip: vipType > 0 },
    };
  }

  async #askAboutQrCode(unikey: string, isCancelled: () => boolean): Promise<QrCodePollResult> {
    const response = await this.#postToQrApi('client/login', { key: unikey });
    const { code, cookie, message } = readJson(pollSchema, response);
    if (code === QR_EXPIRED) return { status: 'expired' };
    if (QR_TOO_RISKY.includes(code)) return { status: 'refused', message };
    if (code !== QR_CONFIRMED) return { status: code === QR_SCANNED ? 'scanned' : 'waiting' };

    const credentials =
      neteaseCredentialsOf(parseSetCookieHeaders(response.setCookies)) ?? neteaseCredentialsOf(parseCookieText(cookie));
    if (!credentials || isCancelled()) return MISSING_COOKIES;
    const isAccepted = await this.loginWithCookiesAndValidate(credentials);
    return isAccepted ? { status: 'success' } : { status: 'expired', message: 'Invalid login status' };
  }

  #postToQrApi(path: string, parameters: HttpFields = {}): Promise<HttpTextResponse> {
    const payload = { type: NETEASE_QR_LOGIN_TYPE, ...parameters };
    const fields = NeteaseCrypto.eapi(`/api/login/qrcode/${path}`, payload);
    return this.#client.postForm(`${NETEASE_EAPI_ORIGIN}/eapi/login/qrcode/${path}`, fields);
  }
}
