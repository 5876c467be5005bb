import * as v from 'valibot';

const numeric = v.union([v.number(), v.pipe(v.string(), v.regex(/^\d+$/), v.transform(Number))]);

/** A number, which some services send as a string. 0 if it is missing or not a number, such as "--". */
export const count = v.nullish(v.fallback(numeric, 0), 0);
export const text = v.nullish(v.fallback(v.string(), ''), '');
