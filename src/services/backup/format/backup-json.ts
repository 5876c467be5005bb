// The format tells 4 from 4.0, and `JSON` does not. So a real number passes through it wrapped in an object.

const REAL = '#real';

/** A quotation mark behind a letter always ends a string, so this finds members and nothing inside a text. */
const REAL_MEMBER = /(\w"\s*:\s*)(-?\d+[.eE][\d.eE+-]*)/g;
const WRAPPED_REAL = new RegExp(`\\{\\s*"${REAL}": ([^\\s}]+)\\s*\\}`, 'g');

const ELEMENTS_OF_A_PIECE = 100;

export type JsonObject = Readonly<Record<string, unknown>>;

export function parseJson(text: string): unknown {
  return JSON.parse(text.replace(REAL_MEMBER, `$1{"${REAL}":$2}`));
}

/** The text that `JSON.stringify` indents by two, in pieces: no list of the root stands whole in one. */
export function* writeJsonInPieces(root: JsonObject): Generator<string> {
  let separator = '{';
  for (const [key, value] of Object.entries(root)) {
    yield `${separator}\n  "${key}": `;
    separator = ',';
    if (Array.isArray(value) && value.length > 0) yield* writeList(value);
    else yield writeMemberValue(value);
  }
  yield '\n}';
}

function* writeList(list: readonly unknown[]): Generator<string> {
  const end = '\n  ]';
  for (let from = 0; from < list.length; from += ELEMENTS_OF_A_PIECE) {
    const elements = writeMemberValue(list.slice(from, from + ELEMENTS_OF_A_PIECE)).slice(1, -end.length);
    yield (from === 0 ? '[' : ',') + elements;
  }
  yield end;
}

/** Inside a list, it is indented as far as inside the root. */
function writeMemberValue(value: unknown): string {
  return writeJson([value]).slice('[\n  '.length, -'\n]'.length);
}

function writeJson(json: unknown): string {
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
