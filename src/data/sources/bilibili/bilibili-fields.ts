import * as v from 'valibot';
import { plainText } from '../../../core/formatting/plain-text';
import { count, text } from '../answer-fields';

export const imageAddress = v.pipe(
  text,
  v.transform((address) => address.replace(/^\/\/|^http:\/\//, 'https://')),
);

/** Removes HTML tags, such as those that highlight search terms, and decodes entities. */
export const html = v.pipe(text, v.transform(plainText));

export const user = v.nullish(v.object({ mid: count, name: text, face: imageAddress }), {});
