import { readWhole } from '../../network/answer-body';
import type { NodeHttpClient } from '../../network/node-http-client';
import type { SteeredBrowser } from '../steered-browser';

const TIMEOUT_MS = 30_000;
const MAXIMUM_BYTES = 32_000_000;

interface PausedRequest {
  readonly url: string;
  readonly method: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly postData?: string;
}

/**
 * Makes the host respond to all requests of a browser. In tests and the demo, the browser thus reaches simulated
 * services, but still sees the real https origins, with their redirects and cookies.
 */
export async function interceptRequests(browser: SteeredBrowser, client: NodeHttpClient): Promise<void> {
  browser.on<{ requestId: string; request: PausedRequest }>('Fetch.requestPaused', ({ requestId, request }) => {
    answer(request, client).then(
      (response) => browser.tell('Fetch.fulfillRequest', { requestId, ...response }),
      () => browser.tell('Fetch.failRequest', { requestId, errorReason: 'ConnectionFailed' }),
    );
  });
  await browser.ask('Fetch.enable');
}

async function answer({ url, method, headers, postData }: PausedRequest, client: NodeHttpClient) {
  const { message } = await client.send({
    url,
    method,
    headers,
    body: postData,
    connectTimeoutMs: TIMEOUT_MS,
    receiveTimeoutMs: TIMEOUT_MS,
    maximumRedirects: 0,
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  return {
    responseCode: message.statusCode,
    responseHeaders: Object.entries(message.headersDistinct).flatMap(([name, values = []]) =>
      values.map((value) => ({ name, value })),
    ),
    body: (await readWhole(message, MAXIMUM_BYTES)).toString('base64'),
  };
}
