/** The model router over HTTP: the one place that knows its paths and the forms of its answers. */
import type { AccountUser } from '../../../domain/account/auth-state.ts';
import type { RouterCredits, RouterModel } from '../../../domain/account/router-records.ts';
import { isRouterKey } from '../../../domain/account/router-records.ts';
import { isRecord } from '../../../shared/unknown-values.ts';
import { readCompletionStream } from './completion-stream.ts';
import { projectCredits } from './project-credits.ts';
import { projectKeyInfo, type RouterKeyInfo } from './project-key-info.ts';
import { projectModel } from './project-model.ts';
import { textOr } from './record-values.ts';
import { RouterError } from './router-error.ts';
import {
  RouterTransport,
  type RouterTransportOptions,
  transportFailure,
} from './router-transport.ts';

const ROUTER_TIMEOUT_MS = 20_000;
const COMPLETION_MAX_OUTPUT_TOKENS = 4000;
const COMPLETION_TIMEOUT_MS = 120_000;

const COMPLETIONS = '/v1/chat/completions';

type Answer = Readonly<Record<string, unknown>>;

export interface RouterClientOptions extends RouterTransportOptions {
  /** Of an ordinary request. */
  readonly timeoutMs?: number;
}

export interface RequestOptions {
  readonly body?: string | FormData;
  readonly timeoutMs?: number;
  readonly signal?: AbortSignal | undefined;
}

export interface ExchangedKey {
  readonly key: string;
  readonly keyId: string;
  readonly user: AccountUser;
}

export interface StreamLimits {
  /** The longest time without a byte. */
  readonly idleMs: number;
  readonly totalMs: number;
}

/** Holds no state of its calls. All of them fail with a `RouterError`, and none is tried again. */
export class RouterClient {
  readonly #transport: RouterTransport;
  readonly #timeoutMs: number;

  constructor(options: RouterClientOptions) {
    this.#transport = new RouterTransport(options);
    this.#timeoutMs = options.timeoutMs ?? ROUTER_TIMEOUT_MS;
  }

  /** The router's address, without a slash at its end. */
  get origin(): string {
    return this.#transport.baseUrl;
  }

  async models(
    key: string,
    { includeTranscription = false }: { readonly includeTranscription?: boolean } = {},
  ): Promise<RouterModel[]> {
    const query = includeTranscription ? '?output_modalities=text,transcription' : '';
    const { data } = await this.request('GET', `/v1/models${query}`, key);
    return Array.isArray(data) ? data.map(projectModel).filter(model => model !== null) : [];
  }

  async credits(key: string): Promise<RouterCredits> {
    return projectCredits((await this.request('GET', '/v1/credits', key)).data);
  }

  /** What the router knows about the key itself. */
  async key(key: string): Promise<RouterKeyInfo> {
    return projectKeyInfo((await this.request('GET', '/v1/key', key)).data);
  }

  async revokeKey(key: string): Promise<void> {
    await this.request('DELETE', '/app/v1/key', key);
  }

  /** Turns the code that a browser sign-in ended with into a key. */
  async deviceExchange(code: string, codeVerifier: string): Promise<ExchangedKey> {
    const path = '/app/v1/auth/device/exchange';
    const body = { code, code_verifier: codeVerifier };
    const { key, key_id, user } = await this.request('POST', path, null, body);
    if (!isRouterKey(key)) throw new RouterError('invalid', 'Router returned no key');
    const { name, email } = isRecord(user) ? user : {};
    return {
      key,
      keyId: textOr(key_id, ''),
      user: { name: textOr(name, ''), email: textOr(email, '') },
    };
  }

  /** Gives the whole answer at once; for short ones. */
  async complete(
    key: string,
    model: string,
    system: string,
    user: string,
    maxTokens = COMPLETION_MAX_OUTPUT_TOKENS,
    timeoutMs = COMPLETION_TIMEOUT_MS,
    reasoningEffort: string | null = null,
  ): Promise<string> {
    const body = chatRequest({ model, stream: false, maxTokens, reasoningEffort, system, user });
    const { choices } = await this.request('POST', COMPLETIONS, key, body, timeoutMs);
    const choice: unknown = Array.isArray(choices) ? choices[0] : null;
    const message = isRecord(choice) && isRecord(choice.message) ? choice.message : {};
    if (typeof message.content === 'string') return message.content;
    throw new RouterError('invalid', 'Router answered without a message');
  }

  /** For answers that take minutes; `onText` is given all of the text so far. */
  async completeStreamed(
    key: string,
    model: string,
    system: string,
    user: string,
    maxTokens: number,
    limits: StreamLimits,
    reasoningEffort: string | null = null,
    onText?: (text: string) => void,
  ): Promise<string> {
    const silence = new AbortController();
    const idleTimer = setTimeout(() => {
      silence.abort(new Error(`no data for ${Math.round(limits.idleMs / 1000)} s`));
    }, limits.idleMs).unref();
    const signal = AbortSignal.any([silence.signal, AbortSignal.timeout(limits.totalMs)]);
    const chat = chatRequest({ model, stream: true, maxTokens, reasoningEffort, system, user });
    try {
      const answer = await this.#transport.send({
        method: 'POST',
        path: COMPLETIONS,
        key,
        accept: 'text/event-stream',
        body: JSON.stringify(chat),
        signal,
      });
      const { status } = answer;
      if (!answer.body) {
        throw new RouterError('invalid', 'Router answered without a body', { status });
      }
      const onBytes = () => idleTimer.refresh();
      return await readCompletionStream(answer.body, status, { onBytes, onText });
    } catch (error) {
      throw transportFailure(error, signal);
    } finally {
      clearTimeout(idleTimer);
    }
  }

  /** Sends the form as it is; it carries one audio track. */
  audioTranscription(
    key: string,
    body: FormData,
    timeoutMs: number,
    signal?: AbortSignal,
  ): Promise<Answer> {
    return this.requestBody('POST', '/v1/audio/transcriptions', key, { body, timeoutMs, signal });
  }

  request(
    method: string,
    path: string,
    key: string | null,
    json?: unknown,
    timeoutMs = this.#timeoutMs,
  ): Promise<Answer> {
    const body = json === undefined ? {} : { body: JSON.stringify(json) };
    return this.requestBody(method, path, key, { ...body, timeoutMs });
  }

  /** Once the caller's own signal has fired, its reason is what the call fails with. */
  async requestBody(
    method: string,
    path: string,
    key: string | null,
    { body, timeoutMs = this.#timeoutMs, signal }: RequestOptions = {},
  ): Promise<Answer> {
    const timeout = AbortSignal.timeout(timeoutMs);
    const either = signal ? AbortSignal.any([signal, timeout]) : timeout;
    try {
      either.throwIfAborted();
      const accept = 'application/json';
      const answer = await this.#transport.send({
        method,
        path,
        key,
        accept,
        body,
        signal: either,
      });
      return recordIn(await answer.text(), answer.status);
    } catch (error) {
      if (signal?.aborted) {
        throw signal.reason instanceof Error ? signal.reason : new Error('cancelled');
      }
      throw transportFailure(error, either);
    }
  }
}

interface ChatRequest {
  readonly model: string;
  readonly stream: boolean;
  readonly maxTokens: number;
  readonly reasoningEffort: string | null;
  readonly system: string;
  readonly user: string;
}

function chatRequest({ model, stream, maxTokens, reasoningEffort, system, user }: ChatRequest) {
  return {
    model,
    stream,
    max_tokens: maxTokens,
    ...(reasoningEffort && { reasoning_effort: reasoningEffort }),
    messages: [
      { role: 'system', content: system },
      { role: 'user', content: user },
    ],
  };
}

function recordIn(text: string, status: number): Answer {
  if (text === '') return {};
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new RouterError('invalid', 'Router answered with malformed JSON', { status });
  }
  if (isRecord(value)) return value;
  throw new RouterError('invalid', 'Router answered without a JSON object', { status });
}
