/** What a turn took and cost. */

import { toMillionth } from '../../../../domain/account/money.ts';
import type { RelayUsage, TurnUsage } from '../../../../domain/chats/chat-records.ts';
import type { EngineAssistantMessage } from '../../opencode/engine-records.ts';
import { sdkTokenTotals } from '../../opencode/feed/token-totals.ts';
import { routedUsage } from './routed-usage.ts';

/** The router's reports of a stretch of time; null when there are none. */
export function reportedUsage(
  reports: readonly RelayUsage[],
  from: number,
  until: number | null,
): TurnUsage | null {
  const own = reports.filter(({ at }) => at >= from && (until === null || at < until));
  return own.length > 0 ? routedUsage(own) : null;
}

/** The engine's own figures: its cost is an estimate, and never final. */
export function estimatedUsage(answers: readonly EngineAssistantMessage[]): TurnUsage {
  const tokens = sdkTokenTotals(answers);
  const costs = answers.map(({ cost }) => cost).filter(cost => Number.isFinite(cost));
  return {
    ...tokens,
    cost: toMillionth(costs.reduce<number>((total, cost) => total + Number(cost), 0)),
    pending: tokens.inputTokens > 0 || tokens.outputTokens > 0,
  };
}
