import * as v from 'valibot';
import type { HttpClient } from '../../../core/http/http-client';
import type { LyricsAiConfig } from './lyrics-ai-config';

const PATH = '/chat/completions';
const TEMPERATURE = 0.1;
/** A timer that is set for longer rings at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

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
  const timeoutMs = Math.min(timeoutSeconds * 1000, LONGEST_TIMER_MS);
  const { body } = await client.postJson(
    normalizeOpenAiChatCompletionsEndpoint(endpoint),
    { model, temperature: TEMPERATURE, messages },
    { headers: { authorization: `Bearer ${apiKey}` }, connectTimeoutMs: timeoutMs, receiveTimeoutMs: timeoutMs },
  );
  return readJson(reply, body)?.choices[0].message.content ?? null;
}

/** The JSON in a model's answer, which may stand in a code fence. Null when it has another form. */
export function readAnswer<S extends v.GenericSchema>(schema: S, answer: string): v.InferOutput<S> | null {
  return readJson(schema, stripJsonCodeFence(answer));
}

function stripJsonCodeFence(answer: string): string {
  const text = answer.trim();
  return /^```(?:json)?(.*)```$/is.exec(text)?.[1]?.trim() ?? text;
}

function readJson<S extends v.GenericSchema>(schema: S, text: string): v.InferOutput<S> | null {
  const result = v.safeParse(v.pipe(v.string(), v.parseJson(), schema), text);
  return result.success ? result.output : null;
}
