/** What answers of models took and cost: one answer, and everything that a chat spent. */
import type { TurnUsage } from '../chats/chat-records.ts';
import { toMillionth } from './money.ts';

export interface AnswerUsage {
  /** Null while the router has not priced the answer. */
  readonly cost: number | null;
  readonly promptTokens: number;
  readonly completionTokens: number;
}

export interface ChatSpend {
  readonly cost: number;
  readonly tokens: { readonly input: number; readonly output: number };
  /** An answer without a price may still get one. */
  readonly costPending: boolean;
}

type SpentAmount = Omit<TurnUsage, 'pending'> & Partial<Pick<TurnUsage, 'pending'>>;

/** Reads the usage that the router reports with an answer, whichever protocol it came in. */
export function routerUsage(usage: Readonly<Record<string, unknown>>): AnswerUsage {
  const { prompt_tokens, completion_tokens } = usage;
  return {
    cost: costOf(usage.cost),
    // One protocol counts what went through the cache apart.
    promptTokens:
      typeof prompt_tokens === 'number'
        ? tokenCount(prompt_tokens)
        : tokenCount(usage.input_tokens) +
          tokenCount(usage.cache_read_input_tokens) +
          tokenCount(usage.cache_creation_input_tokens),
    completionTokens: tokenCount(
      typeof completion_tokens === 'number' ? completion_tokens : usage.output_tokens,
    ),
  };
}

export function chatSpend(amounts: readonly SpentAmount[]): ChatSpend {
  let [cost, input, output] = [0, 0, 0];
  for (const amount of amounts) {
    cost += amount.cost ?? 0;
    input += amount.inputTokens;
    output += amount.outputTokens;
  }
  return {
    cost: toMillionth(cost),
    tokens: { input, output },
    costPending: amounts.some(amount => amount.cost === null && amount.pending !== false),
  };
}

function costOf(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  return typeof value === 'string' && /^\d+(\.\d+)?$/.test(value.trim()) ? Number(value) : null;
}

function tokenCount(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? Math.trunc(value) : 0;
}
