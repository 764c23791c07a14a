/** How much of its model's memory a chat fills, and what it has cost. */
import type { ChatRecord, MessageRecord } from '../../domain/chats/chat-records.ts';
import { compactCount, formatRoubles } from '../texts/formats.ts';
import type { Translator } from '../texts/translator.ts';

/** From here on the user should think of compacting the conversation. */
const NEARLY_FULL = 0.8;

export interface ContextMeter {
  /** From 0 to 1; null while nobody can tell. */
  readonly share: number | null;
  readonly nearlyFull: boolean;
  readonly label: string;
}

export function contextMeter(
  used: number | null,
  limit: number | undefined,
  t: Translator,
): ContextMeter {
  if (used === null || !limit) return { share: null, nearlyFull: false, label: t('context.title') };
  const share = Math.min(1, used / limit);
  const label = t('context.label', {
    percent: Math.round(share * 100),
    used: compactCount(used, t.language),
    limit: compactCount(limit, t.language),
  });
  return { share, nearlyFull: share >= NEARLY_FULL, label };
}

export function costLabel(
  { cost = 0, costPending = false }: Pick<ChatRecord, 'cost' | 'costPending'>,
  t: Translator,
): { readonly value: string; readonly label: string } {
  const value = `${costPending ? '≥ ' : ''}${formatRoubles(cost, t.language)}`;
  const pending = costPending ? ` · ${t('chat.pendingCost')}` : '';
  return { value, label: `${t('composer.cost')}: ${value}${pending}` };
}

export function chatTokenTotals(messages: readonly MessageRecord[]) {
  const totals = { input: 0, output: 0 };
  for (const message of messages) {
    if (message.role !== 'assistant' || !message.usage) continue;
    totals.input += message.usage.inputTokens;
    totals.output += message.usage.outputTokens;
  }
  return totals;
}
