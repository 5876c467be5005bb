import type { QrState } from '../control';
import type { Route, StandInRequest, StandInResponse } from '../route';

export const listener = { mid: 61_001, uname: '海边的听众', face: 'https://i0.hdslb.com/bfs/face/61001.jpg' };

const CSRF_TOKEN = 'qor-csrf';
export const loginCookies = [
  `SESSDATA=stand-in%2Csession; Path=/; Domain=bilibili.com; HttpOnly; Secure`,
  `bili_jct=${CSRF_TOKEN}; Path=/; Domain=bilibili.com`,
  `DedeUserID=${listener.mid}; Path=/; Domain=bilibili.com`,
  `DedeUserID__ckMd5=0123456789abcdef; Path=/; Domain=bilibili.com`,
];
const notLoggedIn = { code: -101, message: '账号未登录' };
const qrCodes: Readonly<Record<QrState, number>> = { waiting: 86101, scanned: 86090, expired: 86038, confirmed: 0 };

export const bilibiliAccountRoutes: readonly Route[] = [
  passport('GET', 'qrcode/generate', ({ control }) => {
    const key = crypto.randomUUID().replaceAll('-', '');
    control.qrPolls[key] = 0;
    return { body: { code: 0, data: { url: `https://passport.bilibili.com/h5-app/?key=${key}`, qrcode_key: key } } };
  }),
  passport('GET', 'qrcode/poll', pollQrCode),
  passport('GET', 'cookie/info', (request) => ({
    body: isSignedIn(request) ? { code: 0, data: { refresh: isAged(request), timestamp: Date.now() } } : notLoggedIn,
  })),
  {
    method: 'GET',
    host: 'www.bilibili.com',
    path: '/correspond/1/*',
    answer: ({ path }) =>
      /\/[0-9a-f]{256}$/.test(path)
        ? { headers: { 'content-type': 'text/html' }, body: '<html><div id="1-name">refresh-csrf</div></html>' }
        : { status: 404 },
  },
  passport('POST', 'cookie/refresh', (request) => {
    const fields = new URLSearchParams(request.body);
    const isRight = hasCsrfToken(request) && fields.get('refresh_csrf') === 'refresh-csrf';
    return isRight ? loggedIn() : { body: { code: -111, message: 'csrf 校验失败' } };
  }),
  passport('POST', 'confirm/refresh', (request) => ({ body: { code: hasCsrfToken(request) ? 0 : -111 } })),
];

/** The session "expired" is none, and "aged" wants its cookies exchanged. */
export function isSignedIn({ headers }: StandInRequest): boolean {
  return /SESSDATA=(?!expired)[^;]/.test(headers.cookie ?? '');
}

export function hasCsrfToken(request: StandInRequest): boolean {
  const token = /bili_jct=([^;]+)/.exec(request.headers.cookie ?? '')?.[1];
  return token !== undefined && new URLSearchParams(request.body).get('csrf') === token;
}

function isAged({ headers }: StandInRequest): boolean {
  return headers.cookie?.includes('SESSDATA=aged') ?? false;
}

function pollQrCode({ query, control }: StandInRequest): StandInResponse {
  const key = query.get('qrcode_key') ?? '';
  const polls = control.qrPolls[key];
  if (polls === undefined) return { body: { code: 0, data: { code: qrCodes.expired, message: '二维码已失效' } } };
  control.qrPolls[key] = polls + 1;
  const state = control.qr === 'auto' ? ((['waiting', 'scanned'] as const)[polls] ?? 'confirmed') : control.qr;
  return state === 'confirmed' ? loggedIn() : { body: { code: 0, data: { code: qrCodes[state], refresh_token: '' } } };
}

function loggedIn(): StandInResponse {
  return {
    headers: { 'set-cookie': loginCookies },
    body: { code: 0, data: { code: 0, refresh_token: crypto.randomUUID() } },
  };
}

function passport(method: 'GET' | 'POST', path: string, answer: Route['answer']): Route {
  return { method, host: 'passport.bilibili.com', path: `/x/passport-login/web/${path}`, answer };
}
