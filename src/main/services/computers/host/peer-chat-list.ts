/** The chats of this computer, as those that drive it see them. */
import type { ChatRecord, ChatTitleLabel } from '../../../../domain/chats/chat-records.ts';
import { isListed } from '../../../../domain/chats/chat-rules.ts';
import { derivedChatTitleLabel } from '../../../../domain/chats/chat-titles.ts';
import { PEER_CHAT_TITLE_MAX } from '../../../../domain/computers/limits.ts';
import {
  PEER_CHATS_MAX,
  type PeerChat,
  type PeerServerRef,
} from '../../../../domain/computers/peer-views.ts';
import { projectLabel } from '../../../../domain/computers/peers.ts';
import { executionTargetOf } from '../../../../domain/tasks/task-settings.ts';
import { cutText } from '../../../../shared/plain-text.ts';

const SERVER_NAME_MAX = 100;

export interface PeerChatSources {
  readonly chats: () => readonly ChatRecord[];
  /** The open decisions of this computer. */
  readonly decisions: () => readonly { readonly chatId: string }[];
  readonly projectName?: (chat: ChatRecord) => string | null;
  readonly serverName?: (connectionId: string) => string | null;
  /** Where a computer that is connected to the same server finds the chat. */
  readonly serverRef?: (chat: ChatRecord) => PeerServerRef | null;
}

/** What the other computer understands. */
export interface PeerChatForm {
  readonly servers: boolean;
  readonly titleLabels: boolean;
}

export function listPeerChats(sources: PeerChatSources, form: PeerChatForm): readonly PeerChat[] {
  const waiting = Map.groupBy(sources.decisions(), ({ chatId }) => chatId);
  return sources
    .chats()
    .filter(chat => isListed(chat) && (form.servers || !isOnServer(chat)))
    .toSorted((a, b) => b.updatedAt - a.updatedAt)
    .slice(0, PEER_CHATS_MAX)
    .map(chat => peerChat(chat, sources, form, waiting.get(chat.id)?.length ?? 0));
}

function peerChat(
  chat: ChatRecord,
  sources: PeerChatSources,
  { titleLabels }: PeerChatForm,
  waiting: number,
): PeerChat {
  const { id, status, updatedAt, revertedFrom } = chat;
  const title = cutText(chat.title, PEER_CHAT_TITLE_MAX);
  const titleLabel = titleLabels && title === chat.title ? peerTitleLabel(chat) : undefined;
  return {
    id,
    title,
    ...(titleLabel !== undefined && { titleLabel }),
    status,
    updatedAt,
    project: sources.projectName
      ? sources.projectName(chat)
      : (projectLabel(chat.folder ?? '') ?? null),
    waiting,
    ...(revertedFrom && { revertedFrom }),
    ...serverOf(chat, sources),
  };
}

function serverOf(
  chat: ChatRecord,
  { serverName, serverRef }: PeerChatSources,
): Pick<PeerChat, 'server' | 'serverRef'> {
  const target = executionTargetOf(chat.settings);
  if (target.kind === 'local') return {};
  const ref = serverRef?.(chat);
  return {
    server: cutText(serverName?.(target.connectionId) || 'Server', SERVER_NAME_MAX),
    ...(ref && { serverRef: ref }),
  };
}

/** How the title was made, as long as that still describes it; undefined: it is shown as it is. */
export function peerTitleLabel(
  chat: Pick<ChatRecord, 'title' | 'titleLabel'>,
): ChatTitleLabel | undefined {
  const derived = derivedChatTitleLabel(chat);
  if (derived) {
    const { kind, source, sourceUntitled, sourceSuffixes } = derived;
    return {
      kind,
      source,
      ...(sourceUntitled && { sourceUntitled }),
      ...(sourceSuffixes && { sourceSuffixes }),
    };
  }
  if (chat.titleLabel === null) return null;
  return chat.titleLabel?.kind === 'untitled' ? { kind: 'untitled' } : undefined;
}

function isOnServer({ settings }: ChatRecord): boolean {
  return executionTargetOf(settings).kind === 'remote';
}
