import { toMillionth } from '../../../../domain/account/money.ts';
import type { RelayUsage, TurnUsage } from '../../../../domain/chats/chat-records.ts';

/** What a turn took, by what the router reported of its steps. */
export function routedUsage(reports: readonly RelayUsage[]): TurnUsage {
  const sum = (amount: (report: RelayUsage) => number) =>
    reports.reduce((total, report) => total + amount(report), 0);
  return {
    inputTokens: sum(report => report.promptTokens),
    outputTokens: sum(report => report.completionTokens),
    cost: toMillionth(sum(report => report.cost ?? 0)),
    pending: reports.some(report => report.cost === null),
  };
}
