import type * as v from 'valibot';
import type { HttpFields } from '../../../core/http/http-client';
import { Logger } from '../../../core/logging/logger';
import type { SearchAccess } from '../capabilities';
import { SEARCH_PAGE } from './bilibili-config';
import { isAnswer, isRateLimited } from './bilibili-request';
import { type AskOnPath, BanWaits, type RiskControlFallbacks } from './risk-control-fallbacks';

const log = new Logger('BilibiliSource');

/**
 * The usual endpoint sends many visitors only a captcha ticket, while the older one often works. If the older one
 * responds with any error, the search counts as rate-limited, so that `fallbacks` tries the login next.
 */
export function searchBilibili<S extends v.GenericSchema>(
  fallbacks: RiskControlFallbacks,
  schema: S,
  fields: HttpFields,
  access: SearchAccess,
): Promise<v.InferOutput<S>> {
  let refusal: unknown;
  const askUsual: AskOnPath<v.InferOutput<S>> = (api, authHeaders) =>
    api.getSigned(schema, '/x/web-interface/wbi/search/type', fields, authHeaders).catch((error) => {
      refusal = error;
      throw error;
    });
  const askOlder: AskOnPath<v.InferOutput<S>> = async (api, authHeaders) => {
    const headers = { ...authHeaders, Referer: SEARCH_PAGE };
    try {
      return await api.get(schema, '/x/web-interface/search/type', fields, headers);
    } catch (error) {
      if (!isAnswer(error) || isRateLimited(error)) throw error;
      log.warning(`The older search endpoint failed too: ${error}`);
      throw refusal;
    }
  };
  return fallbacks.ask([askUsual, askOlder], { ...access, waits: new BanWaits() });
}
