import * as v from 'valibot';

/** The service writes "--" where it has no number. */
export const count = v.fallback(v.number(), 0);
export const text = v.nullish(v.string(), '');
export const imageAddress = v.pipe(
  text,
  v.transform((address) => address.replace(/^\/\/|^http:\/\//, 'https://')),
);

/** As plain text: search results mark the words searched for. */
export const html = v.pipe(text, v.transform(plainText));

const entities: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' };

function plainText(markup: string): string {
  return markup
    .replaceAll(/<[^>]*>/g, '')
    .replaceAll(/&#(\d{1,5});/g, (_, code) => String.fromCharCode(Number(code)))
    .replaceAll(/&(\w+);/g, (entity, name) => entities[name] ?? entity);
}
