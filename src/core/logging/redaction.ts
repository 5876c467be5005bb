const REDACTED = '[REDACTED]';

const sensitiveKeys = [
  'MUSIC_U',
  'musicU',
  '__csrf',
  'csrf',
  'eparams',
  'SESSDATA',
  'bili_jct',
  'DedeUserID',
  'DedeUserID__ckMd5',
  'refresh_token',
  'access_token',
  'api[_-]?Key',
  'SAPISID',
  'APISID',
  'SID',
  'HSID',
  'SSID',
  '__Secure-1PSID',
  '__Secure-3PSID',
  '__Secure-1PAPISID',
  '__Secure-3PAPISID',
  'LOGIN_INFO',
  'storePassword',
  'keyPassword',
  'password',
  'token',
].join('|');

// Quotes and separators also come escaped, in JSON within JSON, or encoded, in an address within an address.
const quote = String.raw`(?:\\*["'\`]|%(?:25)*2[27])`;
const separator = String.raw`\s*(?:=>?|:|%(?:25)*3[AD])\s*`;
/** `"token", "…"`, as lists of headers and parameters print. */
const pair = String.raw`${quote}\s*,\s*(?=${quote})`;
/** `"name": "token", "value": "…"`, as cookies print. */
const record = String.raw`${quote}?\s*,\s*${quote}?value${quote}?${separator}`;

/** Not bound to the start of a word: "token" also finds "refreshToken", and "cookie" finds "Set-Cookie". */
const keyPattern = new RegExp(
  `(?:(authorization)|(cookie)|${sensitiveKeys})(?:${quote}?${separator}|${record}|${pair})`,
  'gi',
);

// A value without quotes ends at a comma only where something new begins, because cookies may hold commas.
const innerComma = String.raw`,(?!\s|$|["'\`{[]|[\w-]+["']?\s*[:=])`;
const authorizationValue = new RegExp(String.raw`(?:[^"'\`,;}\r\n]|${innerComma})*`, 'y');
const cookieValue = new RegExp(String.raw`(?:[^"'\`,}\r\n]|${innerComma})*`, 'y');
const plainValue = new RegExp(String.raw`(?:[^"'\`,;}\s]|${innerComma})*`, 'y');

/** Replaces the values of logins, cookies, tokens and keys, in whatever notation they stand. */
export function redactSensitive(text: string): string {
  return redactValues(
    text
      .replace(/(SAPISID(?:[13]P)?HASH|Bearer)(?:\s|%20)+[\w.:~+/-]+=*/gi, `$1 ${REDACTED}`)
      // The parser's own message quotes what it could not read.
      .replace(/".{0,50}?"(?:\.{3})? is not valid JSON/gs, `"${REDACTED}" is not valid JSON`),
  );
}

function redactValues(text: string): string {
  let result = '';
  let position = 0;
  keyPattern.lastIndex = 0;
  for (let key = keyPattern.exec(text); key; key = keyPattern.exec(text)) {
    const bare = key[1] ? authorizationValue : key[2] ? cookieValue : plainValue;
    const [start, end] = findValue(text, keyPattern.lastIndex, bare);
    if (end > start) {
      result += text.slice(position, start) + REDACTED;
      position = end;
    }
    keyPattern.lastIndex = end;
  }
  return result + text.slice(position);
}

function findValue(text: string, from: number, bare: RegExp): [start: number, end: number] {
  const opening = matchAt(/\\*["'`]/y, text, from);
  if (opening) return [from + opening.length, endOfQuoted(text, from, opening)];
  if (text[from] === '{' || text[from] === '[') return [from, endOfBracketed(text, from)];
  return [from, from + matchAt(bare, text, from).length];
}

function matchAt(sticky: RegExp, text: string, from: number): string {
  sticky.lastIndex = from;
  return sticky.exec(text)?.[0] ?? '';
}

/** Where the closing quote begins; the end of the text when it was cut off before. */
function endOfQuoted(text: string, from: number, opening: string): number {
  const quotes = /\\*["'`]/g;
  quotes.lastIndex = from + opening.length;
  for (let found = quotes.exec(text); found; found = quotes.exec(text)) {
    // Each level of escaping doubles the backslashes of the content and adds one before its quotes.
    const isClosing = found[0].at(-1) === opening.at(-1) && found[0].length % (2 * opening.length) === opening.length;
    if (isClosing) return quotes.lastIndex - opening.length;
  }
  return text.length;
}

function endOfBracketed(text: string, from: number): number {
  const marks = /\\*["'`]|[[\]{}]/g;
  marks.lastIndex = from;
  let depth = 0;
  for (let mark = marks.exec(text); mark; mark = marks.exec(text)) {
    if (mark[0] === '[' || mark[0] === '{') depth += 1;
    else if (mark[0] === ']' || mark[0] === '}') depth -= 1;
    else marks.lastIndex = endOfQuoted(text, mark.index, mark[0]) + mark[0].length;
    if (depth === 0) return marks.lastIndex;
  }
  return text.length;
}
