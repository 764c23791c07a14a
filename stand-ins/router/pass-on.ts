/** Hands completions to a real model, at any server that speaks the chat-completions protocol. */
import type { ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { z } from 'zod';
import { messageOf } from '../../src/shared/unknown-values.ts';
import { HttpFailure } from './http-failure.ts';
import type { ModelRecord } from './models.ts';
import type { Json } from './protocols/protocol.ts';

export interface ModelServer {
  /** With the version, "https://models.example.org/v1". */
  readonly url: string;
  readonly key: string;
  /** The only model to offer; all that the server lists without it. */
  readonly model?: string;
}

const CONTEXT_LENGTH = 128_000;
const MAX_OUTPUT = 16_000;
const LIST_LIMIT = 10_000;

const listSchema = z.object({
  data: z.array(z.looseObject({ id: z.string(), name: z.string().optional() })),
});

/** Most servers tell only the names of their models: the rest is what an agent needs to try them. */
export async function modelsOf(server: ModelServer): Promise<readonly ModelRecord[]> {
  const listed = server.model ? [{ id: server.model }] : (await list(server)).data;
  return listed.map((model, index) => ({
    context_length: CONTEXT_LENGTH,
    top_provider: { max_completion_tokens: MAX_OUTPUT },
    architecture: { input_modalities: ['text'], output_modalities: ['text'] },
    supported_parameters: ['tools'],
    ...model,
    pricing: {},
    supported_protocols: ['chat_completions'],
    is_default: index === 0,
  }));
}

async function list({ url, key }: ModelServer) {
  try {
    const signal = AbortSignal.timeout(LIST_LIMIT);
    const response = await fetch(`${url}/models`, { headers: headersOf(key), signal });
    if (!response.ok) throw new Error(`status ${response.status}`);
    return listSchema.parse(await response.json());
  } catch (error) {
    const message = `The model server does not list its models: ${messageOf(error)}`;
    throw new HttpFailure({ refuse: 502, message });
  }
}

/** Nothing of the request but its body leaves this computer. */
export async function passOn(
  { url, key }: ModelServer,
  body: Json,
  response: ServerResponse,
): Promise<void> {
  const hungUp = new AbortController();
  response.once('close', () => hungUp.abort());
  const answer = await fetch(`${url}/chat/completions`, {
    method: 'POST',
    headers: { ...headersOf(key), 'content-type': 'application/json' },
    body: JSON.stringify(body),
    signal: hungUp.signal,
  }).catch(error => {
    const message = `The model server cannot be reached: ${messageOf(error)}`;
    throw new HttpFailure({ refuse: 502, message });
  });
  // The application would take a 401 for the end of its own sign-in.
  if (answer.status === 401) {
    await answer.body?.cancel();
    throw new HttpFailure({ refuse: 403, message: 'The model server refuses its key' });
  }
  const passed = ['content-type', 'retry-after'].flatMap(name => {
    const value = answer.headers.get(name);
    return value === null ? [] : [[name, value] as const];
  });
  response.writeHead(answer.status, Object.fromEntries(passed));
  if (answer.body) await pipeline(Readable.fromWeb(answer.body as ReadableStream), response);
  else response.end();
}

function headersOf(key: string): Readonly<Record<string, string>> {
  return key ? { authorization: `Bearer ${key}` } : {};
}
