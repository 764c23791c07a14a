/** How chats stand in a list: by day, with their forks beneath them, put away or not. */
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { midnightBefore } from '../../domain/chats/chat-rules.ts';
import { runsLocally } from '../tasks/task-places.ts';

const DAY_GROUPS = ['pinned', 'today', 'yesterday', 'week', 'earlier'] as const;
const FORK_DEPTH_MAX = 3;

type DayGroupKey = (typeof DAY_GROUPS)[number];

export interface DayGroup<Chat = ChatRecord> {
  readonly key: DayGroupKey;
  readonly chats: readonly Chat[];
}

export interface ForkRow<Chat = ChatRecord> {
  readonly chat: Chat;
  readonly depth: number;
  /** How many were forked from the chat itself, shown or not. */
  readonly forks: number;
}

type Forked = Pick<ChatRecord, 'id' | 'forkSource' | 'forkedFrom' | 'forkOf'>;

/** The newest first; there is no group without a chat. */
export function groupChatsByDay<Chat extends Pick<ChatRecord, 'updatedAt' | 'pinned'>>(
  chats: readonly Chat[],
  now: number,
): readonly DayGroup<Chat>[] {
  const today = midnightBefore(now, 0);
  const yesterday = midnightBefore(now, 1);
  const week = midnightBefore(now, 6);
  const keyOf = ({ pinned, updatedAt }: Chat): DayGroupKey => {
    if (pinned) return 'pinned';
    if (updatedAt >= today) return 'today';
    if (updatedAt >= yesterday) return 'yesterday';
    return updatedAt >= week ? 'week' : 'earlier';
  };
  const groups = Map.groupBy(
    chats.toSorted((one, other) => other.updatedAt - one.updatedAt),
    keyOf,
  );
  return DAY_GROUPS.flatMap(key => {
    const members = groups.get(key);
    return members ? [{ key, chats: members }] : [];
  });
}

/** Every chat once, beneath its source where that is in the list too. */
export function forkTree<Chat extends Forked>(
  chats: readonly Chat[],
  collapsed: ReadonlySet<string> = new Set(),
  maxDepth = FORK_DEPTH_MAX,
): readonly ForkRow<Chat>[] {
  const ids = new Set(chats.map(({ id }) => id));
  const forksOf = Map.groupBy(chats, chat => {
    const source = forkSourceOf(chat);
    return source !== null && source !== chat.id && ids.has(source) ? source : null;
  });
  const rows: ForkRow<Chat>[] = [];
  const visited = new Set<string>();
  const visit = (chat: Chat, level: number, isShown: boolean): void => {
    if (visited.has(chat.id)) return;
    visited.add(chat.id);
    const forks = forksOf.get(chat.id) ?? [];
    if (isShown) rows.push({ chat, depth: Math.min(level, maxDepth), forks: forks.length });
    for (const fork of forks) visit(fork, level + 1, isShown && !collapsed.has(chat.id));
  };
  // Chats that name each other as their source have no root: the second round finds them.
  for (const chat of [...(forksOf.get(null) ?? []), ...chats]) visit(chat, 0, true);
  return rows;
}

function forkSourceOf({ forkSource, forkedFrom, forkOf }: Forked): string | null {
  return forkSource ?? forkedFrom?.chatId ?? forkOf?.chatId ?? null;
}

export function runsOnServer({ settings }: Pick<ChatRecord, 'settings'>): boolean {
  return !runsLocally(settings.executionTarget);
}

export function chatArchiveState(
  chat: Pick<ChatRecord, 'archivedAt' | 'deletedAt'>,
): 'deleted' | 'archived' | null {
  if (chat.deletedAt) return 'deleted';
  return chat.archivedAt ? 'archived' : null;
}
