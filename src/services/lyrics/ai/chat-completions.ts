import * as v from 'valibot';
import type { HttpClient } from '../../../core/http/http-client';
import { HttpClientError } from '../../../core/http/http-client-error';
import type { LyricsAiConfig } from './lyrics-ai-config';

const PATH = '/chat/completions';
const TEMPERATURE = 0.1;
const END_OF_THOUGHTS = '</think>';

/** How servers refuse a field. Their answers have many forms, but all of them name it. */
const REFUSED_FIELD_STATUSES: readonly (number | null)[] = [400, 422];
/** The field with a number is no complaint, but a request that the answer quotes. */
const temperatureComplaintRegex = /\btemperature\b(?!\\?"\s*:\s*\d)/i;
/** The endpoints and models that turned out to keep a temperature of their own, as those that reason do. */
const withOwnTemperature = new Set<string>();

const reply = v.object({ choices: v.looseTuple([v.object({ message: v.object({ content: v.string() }) })]) });

/** People enter the service's base address, or the whole one. */
export function normalizeOpenAiChatCompletionsEndpoint(endpoint: string): string {
  const address = endpoint.trim().replace(/\/+$/, '');
  return address === '' || address.endsWith(PATH) ? address : address + PATH;
}

/** What the model says to one question; null when the reply holds no answer. Fails as the request does. */
export async function postOpenAiChatCompletion(
  { endpoint, apiKey, model, timeoutSeconds }: LyricsAiConfig,
  client: HttpClient,
  systemPrompt: string,
  userContent: string,
): Promise<string | null> {
  const messages = [
    { role: 'system', content: systemPrompt },
    { role: 'user', content: userContent },
  ];
  const timeoutMs = timeoutSeconds * 1000;
  const options = {
    headers: { authorization: `Bearer ${apiKey}` },
    connectTimeoutMs: timeoutMs,
    receiveTimeoutMs: timeoutMs,
  };
  const address = normalizeOpenAiChatCompletionsEndpoint(endpoint);
  const ask = (temperature?: number) => client.postJson(address, { model, temperature, messages }, options);
  const { body } = await askAtTemperature(`${address} ${model}`, ask);
  return readJson(reply, body)?.choices[0].message.content ?? null;
}

async function askAtTemperature<T>(asked: string, ask: (temperature?: number) => Promise<T>): Promise<T> {
  if (withOwnTemperature.has(asked)) return ask();
  try {
    return await ask(TEMPERATURE);
  } catch (error) {
    if (!isTemperatureRefused(error)) throw error;
    const answer = await ask();
    withOwnTemperature.add(asked);
    return answer;
  }
}

function isTemperatureRefused(error: unknown): boolean {
  return (
    error instanceof HttpClientError &&
    REFUSED_FIELD_STATUSES.includes(error.status) &&
    temperatureComplaintRegex.test(error.answer?.body ?? '')
  );
}

/** The JSON in a model's answer, also in a code fence and after the model's thoughts. Null when it has another form. */
export function readAnswer<S extends v.GenericSchema>(schema: S, answer: string): v.InferOutput<S> | null {
  const [afterThoughts = ''] = answer.split(END_OF_THOUGHTS).slice(-1);
  return readJson(schema, stripJsonCodeFence(answer)) ?? readJson(schema, stripJsonCodeFence(afterThoughts));
}

function stripJsonCodeFence(answer: string): string {
  const text = answer.trim();
  return /^```(?:json)?(.*)```$/is.exec(text)?.[1]?.trim() ?? text;
}

function readJson<S extends v.GenericSchema>(schema: S, text: string): v.InferOutput<S> | null {
  const result = v.safeParse(v.pipe(v.string(), v.parseJson(), schema), text);
  return result.success ? result.output : null;
}
