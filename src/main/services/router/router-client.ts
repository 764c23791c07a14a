/** The model router over HTTP: the one place that knows its paths and the forms of its answers. */
import type { AccountUser } from '../../../domain/auth-state.ts';
import type { RouterCredits, RouterModel } from '../../../domain/router-records.ts';
import { isRecord } from '../../../shared/is-record.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { TARN_CLIENT_HEADER, tarnClient } from '../../../shared/tarn-client.ts';
import { failOnStatus } from './answer-status.ts';
import { readCompletionStream } from './completion-stream.ts';
import { projectCredits } from './project-credits.ts';
import { projectKeyInfo, type RouterKeyInfo } from './project-key-info.ts';
import { projectModel } from './project-model.ts';
import { textOr } from './record-values.ts';
import { RouterError } from './router-error.ts';
import { isRouterKey } from './router-key.ts';

export const ROUTER_TIMEOUT_MS = 20_000;
export const COMPLETION_MAX_OUTPUT_TOKENS = 4000;
export const COMPLETION_TIMEOUT_MS = 120_000;

const COMPLETIONS = '/v1/chat/completions';

type Answer = Readonly<Record<string, unknown>>;

export interface RouterClientOptions {
  readonly baseUrl: string;
  readonly fetch?: typeof fetch;
  /** Of an ordinary request. */
  readonly timeoutMs?: number;
  readonly userAgent?: string;
  /** Gives the value that tells our services which client asks. */
  readonly client?: () => string;
}

export interface RouterRequest {
  readonly body?: string | FormData;
  readonly timeoutMs?: number;
  readonly signal?: AbortSignal;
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
  readonly #baseUrl: string;
  readonly #fetch: typeof fetch;
  readonly #timeoutMs: number;
  readonly #userAgent: string;
  readonly #client: () => string;

  constructor(options: RouterClientOptions) {
    this.#baseUrl = options.baseUrl.replace(/\/+$/, '');
    this.#fetch = options.fetch ?? fetch;
    this.#timeoutMs = options.timeoutMs ?? ROUTER_TIMEOUT_MS;
    this.#userAgent = options.userAgent ?? 'TarnVerdal';
    this.#client = options.client ?? tarnClient;
  }

  /** The router's address, without a slash at its end. */
  get origin(): string {
    return this.#baseUrl;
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
    const json = chatRequest({ model, stream: true, maxTokens, reasoningEffort, system, user });
    try {
      const body = JSON.stringify(json);
      const answer = await this.#send('POST', COMPLETIONS, key, 'text/event-stream', body, signal);
      const { status } = answer;
      if (!answer.body) {
        throw new RouterError('invalid', 'Router answered without a body', { status });
      }
      const onBytes = () => idleTimer.refresh();
      return await readCompletionStream(answer.body, status, { onBytes, onText });
    } catch (error) {
      if (error instanceof RouterError) throw error;
      throw offline(signal.aborted ? signal.reason : error);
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
    return this.requestBody('POST', '/v1/audio/transcriptions', key, {
      body,
      timeoutMs,
      ...(signal && { signal }),
    });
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
    { body, timeoutMs = this.#timeoutMs, signal }: RouterRequest = {},
  ): Promise<Answer> {
    const timeout = AbortSignal.timeout(timeoutMs);
    const either = signal ? AbortSignal.any([signal, timeout]) : timeout;
    try {
      either.throwIfAborted();
      const answer = await this.#send(method, path, key, 'application/json', body, either);
      return recordIn(await answer.text(), answer.status);
    } catch (error) {
      if (signal?.aborted) {
        throw signal.reason instanceof Error ? signal.reason : new Error('cancelled');
      }
      throw error instanceof RouterError ? error : offline(error);
    }
  }

  /**
   * Gives an answer only when it is a success. No redirect is followed: it would carry what the user
   * wrote to another address, and without the key, so that the refusal there would end the sign-in.
   */
  async #send(
    method: string,
    path: string,
    key: string | null,
    accept: string,
    body: string | FormData | undefined,
    signal: AbortSignal,
  ): Promise<Response> {
    const headers = {
      accept,
      'user-agent': this.#userAgent,
      [TARN_CLIENT_HEADER]: this.#client(),
      ...(key !== null && { authorization: bearer(key) }),
      ...(typeof body === 'string' && { 'content-type': 'application/json' }),
    };
    const answer = await this.#fetch(this.#baseUrl + path, {
      method,
      headers,
      ...(body !== undefined && { body }),
      redirect: 'error',
      signal,
    });
    await failOnStatus(answer);
    return answer;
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

/** What fetch says about a value that no header can hold would repeat the key. */
function bearer(key: string): string {
  if (!/^[\x21-\x7e]+$/.test(key)) throw new RouterError('invalid', 'The router key is damaged');
  return `Bearer ${key}`;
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

function offline(cause: unknown): RouterError {
  return new RouterError('offline', messageOf(cause) || 'network error', { cause });
}
