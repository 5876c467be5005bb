// The format tells 4 from 4.0, and `JSON` does not. So a real number passes through it wrapped in an object.

const REAL = '#real';

/** A quotation mark behind a letter always ends a string, so this finds members and nothing inside a text. */
const REAL_MEMBER = /(\w"\s*:\s*)(-?\d+[.eE][\d.eE+-]*)/g;
const WRAPPED_REAL = new RegExp(`\\{\\s*"${REAL}": ([^\\s}]+)\\s*\\}`, 'g');

export type JsonObject = Readonly<Record<string, unknown>>;

export function parseJson(text: string): unknown {
  return JSON.parse(text.replace(REAL_MEMBER, `$1{"${REAL}":$2}`));
}

export function writeJson(json: unknown): string {
  return JSON.stringify(json, null, 2).replace(WRAPPED_REAL, (_, number: string) =>
    /[.e]/.test(number) ? number : `${number}.0`,
  );
}

export function wrapReal(value: number): JsonObject {
  return { [REAL]: value };
}

/** Anything else stays as it is. */
export function unwrapReal(json: unknown): unknown {
  return typeof json === 'object' && json !== null && REAL in json ? json[REAL] : json;
}

export function isJsonObject(json: unknown): json is JsonObject {
  return typeof json === 'object' && json !== null && !Array.isArray(json) && !(REAL in json);
}
