/** What a test, or the built-in agent, lets a model do in answer to one request. */
import type { RouterProtocol } from '../../src/domain/account/router-records.ts';

export interface ToolCall {
  readonly id: string;
  readonly name: string;
  readonly input: Readonly<Record<string, unknown>>;
}

export interface ModelMessage {
  readonly role: 'system' | 'user' | 'assistant' | 'tool';
  readonly text: string;
  readonly calls: readonly ToolCall[];
}

export interface ModelTool {
  readonly name: string;
  /** The names of its arguments. */
  readonly inputs: readonly string[];
}

/** A request for a completion, the same whichever protocol it came in. */
export interface ModelRequest {
  readonly protocol: RouterProtocol;
  readonly model: string;
  readonly effort: string | null;
  readonly streamed: boolean;
  readonly messages: readonly ModelMessage[];
  readonly tools: readonly ModelTool[];
}

export interface TokenUsage {
  readonly inputTokens: number;
  readonly outputTokens: number;
  /** By the model's prices when missing; null tells no price at all. */
  readonly cost?: number | null;
}

export interface Refusal {
  readonly refuse: number;
  readonly message?: string;
  readonly retryAfter?: string;
  readonly metadata?: Readonly<Record<string, unknown>>;
}

export type ModelStep =
  | { readonly say: string }
  | { readonly think: string }
  | { readonly call: string; readonly with: Readonly<Record<string, unknown>> }
  /** Milliseconds. */
  | { readonly pause: number }
  | { readonly usage: TokenUsage }
  /** An HTTP status in place of an answer; only as the first step. */
  | Refusal
  /** An error after the answer has begun. */
  | { readonly fail: string }
  /** The connection is cut. */
  | { readonly breakOff: true };

export type ModelAnswer = readonly ModelStep[];

/** Answers in the order of the requests, or one found for each request. */
export type ModelScript =
  readonly ModelAnswer[] | ((request: ModelRequest) => ModelAnswer | Promise<ModelAnswer>);

/**
 * Answers for an agent's task. Engines also ask for a title and the like, without offering tools and
 * at any time: such a request gets `aside` and takes no answer from the task.
 */
export function taskScript(
  answers: readonly ModelAnswer[],
  aside: ModelAnswer = [{ say: 'Task' }],
): ModelScript {
  const play = playerOf(answers);
  return request => (request.tools.length > 0 ? play(request) : aside);
}

export function playerOf(script: ModelScript): (request: ModelRequest) => Promise<ModelAnswer> {
  if (typeof script === 'function') return async request => script(request);
  const answers = script.values();
  return async () =>
    answers.next().value ?? [{ refuse: 400, message: 'The script holds no further answer' }];
}
