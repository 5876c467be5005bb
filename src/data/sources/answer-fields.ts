import * as v from 'valibot';

const numeric = v.union([v.number(), v.pipe(v.string(), v.regex(/^\d+$/), v.transform(Number))]);

/** 0 where an answer has no number, which some services write as "--". Others write numbers as texts. */
export const count = v.nullish(v.fallback(numeric, 0), 0);
export const text = v.nullish(v.fallback(v.string(), ''), '');
