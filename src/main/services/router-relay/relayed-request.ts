/** One request of an engine, from its arrival until nothing of it is left. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Readable } from 'node:stream';
import { finished } from 'node:stream/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { routerUsage } from '../../../domain/account/usage.ts';
import type { RelayUsage } from '../../../domain/chats/chat-records.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { TRANSIENT_STATUSES } from '../router/answer-status.ts';
import type { BodyBudget, BodyReservation } from './body-budget.ts';
import { maskedAnswer } from './key-mask.ts';
import { Refusal, refuse } from './refusal.ts';
import { engineSessionOf } from './relay-headers.ts';
import { announcedSize, receiveBody, TOO_LARGE } from './request-body.ts';
import type { RouterAnswer, RouterConnection, RouterRequest } from './router-connection.ts';
import { UsageScanner } from './usage-scanner.ts';

const UNREACHABLE_STATUS = 424;
const ROUTER_UNREACHABLE = 'router-connection-unavailable';

export interface RelayRetry {
  /** From 1. */
  readonly attempt: number;
  readonly of: number;
}

/** What all requests share, and who hears of them. */
export interface RelayServices {
  readonly router: RouterConnection;
  readonly budget: BodyBudget;
  readonly maxBodyBytes: number;
  readonly retryDelaysMs: readonly number[];
  readonly log: (line: string) => void;
  readonly onUsage?: ((usage: RelayUsage) => void) | undefined;
  readonly onRetry?: ((sessionId: string | null, retry: RelayRetry | null) => void) | undefined;
  readonly onDrain?: ((sessionId: string | null, draining: boolean) => void) | undefined;
  readonly isOutOfContext?: ((sessionId: string) => boolean) | undefined;
}

export interface EngineRequest {
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  /** Where it goes, with the user's key. */
  readonly upstream: Pick<RouterRequest, 'method' | 'url' | 'headers'>;
  /** What no answer may bring back to the engine. */
  readonly key: string;
  readonly completion: boolean;
  readonly trace: (phase: string) => void;
}

export class RelayedRequest {
  readonly #services: RelayServices;
  readonly #engine: EngineRequest;
  readonly #sessionId: string | null;
  readonly #arrivedAt = Date.now();
  readonly #ending = new AbortController();
  readonly #hungUp = Promise.withResolvers<void>();
  #reservation: BodyReservation | null = null;
  #retrying = false;
  #closed = false;
  /** The answer whose usage counts even when the engine no longer wants it. */
  #charged: Readable | null = null;
  #draining = false;

  constructor(services: RelayServices, engine: EngineRequest) {
    this.#services = services;
    this.#engine = engine;
    this.#sessionId = engineSessionOf(engine.request.headers);
  }

  /** Cuts the engine's connection and the router's. */
  cut(): void {
    this.#ending.abort();
    this.#engine.request.socket.destroy();
  }

  /** Ends with the last of its connections; never fails. */
  async run(): Promise<void> {
    const { request, response } = this.#engine;
    const { socket } = request;
    const closed = () => this.#engineClosed();
    request.on('error', () => socket.destroy());
    response.on('error', () => socket.destroy()).once('close', closed);
    // An answer that still waits behind another on its connection doesn't hear of the end.
    socket.once('close', closed);
    try {
      await this.#passOn(await this.#askRouter());
    } catch (error) {
      this.#fail(error);
    }
    this.#reservation?.release();
    await this.#hungUp.promise;
    socket.off('close', closed);
  }

  #fail(error: unknown): void {
    if (this.#ending.signal.aborted) return;
    const { request, response } = this.#engine;
    if (error instanceof Refusal) {
      refuse(request, response, error);
      return;
    }
    this.#services.log(`relay upstream error: ${messageOf(error)}`);
    this.cut();
  }

  /** The body goes with this function: a long answer must not hold it. */
  async #askRouter(): Promise<RouterAnswer> {
    const { budget, maxBodyBytes, isOutOfContext } = this.#services;
    const { request, trace } = this.#engine;
    const { signal } = this.#ending;
    const size = announcedSize(request, maxBodyBytes);
    trace(`request received (${size} bytes reserved, ${budget.reserved} in use)`);
    if (size > maxBodyBytes) throw TOO_LARGE;
    const reservation = await budget.reserve(size, signal);
    this.#reservation = reservation;
    trace('reading request body');
    const body = await receiveBody(request, size, signal);
    if (this.#sessionId !== null && isOutOfContext?.(this.#sessionId)) throw TOO_LARGE;
    reservation.shrinkTo(body.length);
    const reached = await this.#reachRouter(body);
    if (reached.asked.writableFinished) reservation.release();
    else reached.asked.once('finish', () => reservation.release());
    return reached;
  }

  /** Tries again while the router is away, as long as the engine waits. */
  async #reachRouter(body: Buffer): Promise<RouterAnswer> {
    const { retryDelaysMs, log } = this.#services;
    const { signal } = this.#ending;
    for (let attempt = 0; ; attempt += 1) {
      const reached = await this.#attempt(body, attempt);
      if (typeof reached !== 'string') return reached;
      signal.throwIfAborted();
      log(`relay upstream error: ${reached}`);
      const delay = retryDelaysMs[attempt];
      if (delay === undefined) throw new Refusal(UNREACHABLE_STATUS, ROUTER_UNREACHABLE);
      this.#reportRetry({ attempt: attempt + 1, of: retryDelaysMs.length });
      await pause(delay, undefined, { signal });
    }
  }

  /** Gives the reason when the router could not be reached. */
  async #attempt(body: Buffer, attempt: number): Promise<RouterAnswer | string> {
    const { upstream, trace } = this.#engine;
    trace(`forwarding (${body.length} bytes, attempt ${attempt + 1})`);
    try {
      const { signal } = this.#ending;
      const reached = await this.#services.router.ask({ ...upstream, body, signal });
      const { statusCode = 0 } = reached.answer;
      trace(`upstream answered ${statusCode}`);
      if (!TRANSIENT_STATUSES.has(statusCode)) return reached;
      reached.asked.destroy();
      return `router answered ${statusCode}`;
    } catch (error) {
      return messageOf(error);
    }
  }

  async #passOn({ answer }: RouterAnswer): Promise<void> {
    this.#reportRetry(null);
    const { response, key, completion } = this.#engine;
    const { statusCode = 502 } = answer;
    const masked = maskedAnswer(answer, key);
    if (!masked) {
      answer.destroy();
      throw new Refusal(statusCode >= 400 ? statusCode : 502, 'Unreadable answer of the router');
    }
    const { headers, body } = masked;
    response.writeHead(statusCode, headers);
    // The engine learns at once that the model has begun.
    response.flushHeaders();
    body.pipe(response);
    if (!completion || statusCode >= 400 || !this.#services.onUsage) {
      await finished(body);
      return;
    }
    this.#charged = body;
    const scanner = new UsageScanner();
    body.on('data', chunk => scanner.push(chunk));
    try {
      await finished(body);
      this.#reportUsage(scanner);
    } finally {
      if (this.#draining) this.#reportDrain(false);
    }
  }

  #engineClosed(): void {
    if (this.#closed) return;
    this.#closed = true;
    const { response, trace } = this.#engine;
    const answer = this.#charged;
    trace('client closed');
    this.#reportRetry(null);
    if (answer && !answer.readableEnded && !answer.destroyed && !this.#ending.signal.aborted) {
      this.#draining = true;
      this.#reportDrain(true);
      answer.unpipe(response).resume();
    } else if (!response.writableFinished) {
      this.#ending.abort();
    }
    this.#hungUp.resolve();
  }

  #reportRetry(retry: RelayRetry | null): void {
    if (!retry && !this.#retrying) return;
    this.#retrying = retry !== null;
    this.#deliver('retry', () => this.#services.onRetry?.(this.#sessionId, retry));
  }

  #reportDrain(draining: boolean): void {
    this.#deliver('drain', () => this.#services.onDrain?.(this.#sessionId, draining));
  }

  #reportUsage(scanner: UsageScanner): void {
    const found = scanner.finish();
    if (!found) return;
    const usage: RelayUsage = {
      sessionId: this.#sessionId,
      generationId: found.id,
      ...routerUsage(found.usage),
      // An answer read to its end after the engine has moved on counts in its own turn.
      at: this.#draining ? this.#arrivedAt : Date.now(),
    };
    this.#deliver('usage', () => this.#services.onUsage?.(usage));
  }

  #deliver(event: string, deliver: () => void): void {
    try {
      deliver();
    } catch (error) {
      this.#services.log(`relay ${event} not delivered: ${messageOf(error)}`);
    }
  }
}
