/** What the model router gives and tells: keys, models, the account's credits, and whether it can be reached. */
import { ROUTER_KEY_PREFIX } from '../../shared/build-settings.ts';

export interface RouterModel {
  readonly id: string;
  readonly name: string;
  readonly vendor: string;
  readonly description: string;
  readonly contextLength: number;
  readonly maxOutputTokens: number;
  /** Prices of one token, as decimal texts. */
  readonly pricing: { readonly prompt: string; readonly completion: string };
  readonly tools: boolean;
  readonly images: boolean;
  readonly reasoningEfforts: readonly string[];
  /** False for a model that the router no longer offers but the user's settings or chats name. */
  readonly available: boolean;
  readonly free?: true;
  /** The paid model of which this one is the free copy. */
  readonly freeOf?: string;
  readonly default?: true;
  readonly protocols?: readonly RouterProtocol[];
  readonly kind?: 'transcription';
  readonly transcription?: {
    readonly pricePerMinute: number | null;
    readonly diarization: boolean;
  };
}

export type RouterProtocol = 'chat_completions' | 'responses' | 'messages';

/** How many answers of free models are left. */
export interface FreeQuota {
  readonly limit: number;
  readonly used: number;
  readonly remaining: number;
  readonly periodStart: string;
  readonly resetsAt: string;
}

export interface RouterCredits {
  readonly balance: number;
  readonly held: number;
  readonly available: number;
  readonly freeQuota?: FreeQuota;
}

export type RouterStatus =
  | { readonly kind: 'online' }
  | { readonly kind: 'offline' }
  | {
      readonly kind: 'rate-limited';
      readonly retryAfterSec: number;
      /** When asking is allowed again, in milliseconds since the epoch. */
      readonly retryAt: number;
    };

export interface BalanceSnapshot {
  readonly balance: RouterCredits | null;
  readonly router: RouterStatus;
  readonly fetchedAt: number | null;
}

const ROUTER_KEY = new RegExp(`^${ROUTER_KEY_PREFIX}_[A-Za-z0-9_-]{20,}$`);

export function isRouterKey(value: unknown): value is string {
  return typeof value === 'string' && ROUTER_KEY.test(value);
}
