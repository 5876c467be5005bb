import * as v from 'valibot';
import { plainText } from '../../../core/formatting/plain-text';

/** The service writes "--" where it has no number. */
export const count = v.fallback(v.number(), 0);
export const text = v.nullish(v.string(), '');
export const imageAddress = v.pipe(
  text,
  v.transform((address) => address.replace(/^\/\/|^http:\/\//, 'https://')),
);

/** As plain text: search results mark the words searched for. */
export const html = v.pipe(text, v.transform(plainText));
