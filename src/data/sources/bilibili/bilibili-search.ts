import type * as v from 'valibot';
import type { HttpFields } from '../../../core/http/http-client';
import { SEARCH_PAGE } from './bilibili-config';
import { type BilibiliAccess, banWaits, type RefusalLadder } from './refusal-ladder';

/** The usual path gives many visitors nothing but a ticket for a captcha, and the older one often lets them in. */
export function searchBilibili<S extends v.GenericSchema>(
  ladder: RefusalLadder,
  schema: S,
  fields: HttpFields,
  access: Pick<BilibiliAccess, 'loadLogin' | 'isWanted'>,
): Promise<v.InferOutput<S>> {
  return ladder.ask<v.InferOutput<S>>(
    [
      (api, authHeaders) => api.getSigned(schema, '/x/web-interface/wbi/search/type', fields, authHeaders),
      (api, authHeaders) =>
        api.get(schema, '/x/web-interface/search/type', fields, { ...authHeaders, Referer: SEARCH_PAGE }),
    ],
    { ...access, waitsMs: banWaits() },
  );
}
