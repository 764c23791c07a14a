/** What the user spent over a time: day by day, by model and by chat. */
import type { AssistantMessage, ChatRecord, UserMessage } from '../chats/chat-records.ts';
import { LocalCalendar, type UtcOffset } from './local-calendar.ts';
import { toMillionth } from './money.ts';

const MAX_MONTHS = 12;
const DAYS = { '7d': 7, '30d': 30 } as const;

export type UsageRange = keyof typeof DAYS | 'all';

interface Spent {
  readonly cost: number;
  readonly inputTokens: number;
  readonly outputTokens: number;
}

export interface UsageSummary extends Spent {
  readonly range: UsageRange;
  readonly bucket: 'day' | 'month';
  /** The oldest first. */
  readonly buckets: readonly (Spent & { readonly start: number })[];
  /** How many chats spent something. */
  readonly tasks: number;
  readonly models: readonly ModelUsage[];
  readonly top: readonly ChatUsage[];
}

/** What the router charged for this computer, in the account's currency. */
export interface DeviceUsage {
  readonly today: number;
  readonly week: number;
  readonly month: number;
  readonly total: number;
}

interface ModelUsage extends Spent {
  readonly modelId: string;
  /** Of the whole cost, or of all tokens where nothing has a price. */
  readonly share: number;
}

interface ChatUsage extends Spent, Pick<ChatRecord, 'title' | 'titleLabel' | 'folder'> {
  readonly chatId: string;
  readonly modelId: string;
  readonly lastAt: number;
}

type UsageTurn =
  Pick<UserMessage, 'role'> | Pick<AssistantMessage, 'role' | 'createdAt' | 'modelId' | 'usage'>;

interface Row extends Spent {
  readonly chat: ChatRecord;
  readonly at: number;
  readonly modelId: string;
}

export function summarizeUsage(
  chats: readonly ChatRecord[],
  messagesOf: (chatId: string) => readonly UsageTurn[],
  range: UsageRange,
  now: number,
  offset: UtcOffset,
  topLimit = 5,
): UsageSummary {
  const calendar = new LocalCalendar(offset);
  const past = chats
    .flatMap(chat => rowsOf(chat, messagesOf(chat.id)))
    .filter(row => row.at <= now);
  const { bucket, starts } = bucketsOf(range, past, now, calendar);
  const rows = past.filter(row => row.at >= (starts[0] ?? now));
  const total = sumOf(rows);
  const byStart = Map.groupBy(rows, row => starts.findLast(start => start <= row.at));
  const byChat = Map.groupBy(rows, row => row.chat);
  return {
    range,
    bucket,
    buckets: starts.map(start => ({ start, ...sumOf(byStart.get(start) ?? []) })),
    ...total,
    tasks: byChat.size,
    models: modelsOf(rows).map(model => ({ ...model, share: shareOf(model, total) })),
    top: dearestFirst([...byChat].map(([chat, spent]) => chatUsage(chat, spent))).slice(
      0,
      topLimit,
    ),
  };
}

function rowsOf(chat: ChatRecord, turns: readonly UsageTurn[]): Row[] {
  return turns.flatMap(turn => {
    if (turn.role !== 'assistant' || !turn.usage) return [];
    const { cost, inputTokens, outputTokens } = turn.usage;
    const { createdAt: at, modelId } = turn;
    return [{ chat, at, modelId, cost: cost ?? 0, inputTokens, outputTokens }];
  });
}

/** A long history is told by months, the last year of it; a short one by days, a week at least. */
function bucketsOf(
  range: UsageRange,
  rows: readonly Row[],
  now: number,
  calendar: LocalCalendar,
): { readonly bucket: 'day' | 'month'; readonly starts: readonly number[] } {
  const today = calendar.dayOf(now);
  const days = (count: number) => ({
    bucket: 'day' as const,
    starts: countdown(count).map(back => calendar.daysBefore(today, back)),
  });
  if (range !== 'all') return days(DAYS[range]);
  const earliest = rows.reduce((first, row) => Math.min(first, row.at), now);
  const firstDay = calendar.dayOf(earliest);
  if (firstDay >= calendar.daysBefore(today, DAYS['30d'] - 1)) {
    return days(Math.max(DAYS['7d'], calendar.daysBetween(firstDay, today) + 1));
  }
  const months = Math.min(MAX_MONTHS, calendar.monthsBetween(earliest, now) + 1);
  return { bucket: 'month', starts: countdown(months).map(back => calendar.monthOf(now, back)) };
}

function countdown(count: number): number[] {
  return Array.from({ length: count }, (_, index) => count - 1 - index);
}

function sumOf(rows: readonly Spent[]): Spent {
  let [cost, inputTokens, outputTokens] = [0, 0, 0];
  for (const row of rows) {
    cost += row.cost;
    inputTokens += row.inputTokens;
    outputTokens += row.outputTokens;
  }
  return { cost: toMillionth(cost), inputTokens, outputTokens };
}

function modelsOf(rows: readonly Row[]) {
  const byModel = Map.groupBy(rows, row => row.modelId);
  return dearestFirst([...byModel].map(([modelId, spent]) => ({ modelId, ...sumOf(spent) })));
}

/** The one that cost the most. */
function mainModelOf(rows: readonly Row[]): string {
  return modelsOf(rows)[0]?.modelId ?? '';
}

function chatUsage(chat: ChatRecord, rows: readonly Row[]): ChatUsage {
  const { id, title, titleLabel, folder } = chat;
  return {
    chatId: id,
    title,
    ...(titleLabel !== undefined && { titleLabel }),
    folder,
    modelId: mainModelOf(rows),
    lastAt: rows.reduce((last, row) => Math.max(last, row.at), 0),
    ...sumOf(rows),
  };
}

function dearestFirst<T extends Spent>(entries: readonly T[]): T[] {
  return entries.toSorted((a, b) => b.cost - a.cost || tokensOf(b) - tokensOf(a));
}

function shareOf(part: Spent, total: Spent): number {
  if (total.cost > 0) return part.cost / total.cost;
  return tokensOf(total) > 0 ? tokensOf(part) / tokensOf(total) : 0;
}

function tokensOf({ inputTokens, outputTokens }: Spent): number {
  return inputTokens + outputTokens;
}
