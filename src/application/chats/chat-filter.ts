/** Finds chats by what the user types and chooses over the list of all of them. */
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { type ChatProjects, chatProjectPath } from '../../domain/projects/projects.ts';
import { foldText } from '../../domain/search/text-query.ts';

export const CHAT_STATUS_FILTERS = ['all', 'awaiting', 'running', 'pinned'] as const;
/** Stands for the chats that belong to no project. */
export const NO_PROJECT_FILTER = '__none';

export type ChatStatusFilter = (typeof CHAT_STATUS_FILTERS)[number];

export interface ChatFilter {
  readonly query: string;
  readonly status: ChatStatusFilter;
  /** The key of a project, `NO_PROJECT_FILTER`, or the empty text for any. */
  readonly project: string;
}

/** `titleOf` gives the title that the screens show: it may differ from the one that is stored. */
export function filterChats(
  chats: readonly ChatRecord[],
  { query, status, project }: ChatFilter,
  chatProjects: ChatProjects,
  titleOf: (chat: ChatRecord) => string,
): readonly ChatRecord[] {
  const matching = chats.filter(
    chat =>
      chatStatusMatches(chat, status) &&
      (project === '' || (chatProjectPath(chat, chatProjects) ?? NO_PROJECT_FILTER) === project),
  );
  return filterChatsByText(matching, query, titleOf);
}

/** How many chats each filter would leave. */
export function chatFilterCounts(
  chats: readonly ChatRecord[],
): Readonly<Record<ChatStatusFilter, number>> {
  const countOf = (filter: ChatStatusFilter) =>
    chats.filter(chat => chatStatusMatches(chat, filter)).length;
  return {
    all: chats.length,
    awaiting: countOf('awaiting'),
    running: countOf('running'),
    pinned: countOf('pinned'),
  };
}

function chatStatusMatches({ status, pinned }: ChatRecord, filter: ChatStatusFilter): boolean {
  if (filter === 'all') return true;
  return filter === 'pinned' ? pinned : status === filter;
}

/** A chat can have a second name, such as its title in the language of the screens. */
export function filterChatsByText<Chat extends Pick<ChatRecord, 'title' | 'folder' | 'settings'>>(
  chats: readonly Chat[],
  query: string,
  otherLabel?: (chat: Chat) => string,
): readonly Chat[] {
  const wanted = foldText(query).trim();
  if (wanted === '') return [...chats];
  return chats.filter(chat => {
    const place = chat.folder ?? chat.settings.projectPath ?? '';
    const labels = otherLabel ? [chat.title, otherLabel(chat)] : [chat.title];
    return labels.some(label => foldText(`${label} ${place}`).includes(wanted));
  });
}
