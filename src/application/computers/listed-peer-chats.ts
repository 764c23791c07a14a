/** Chats of other computers, where they stand in one list with those of this one. */
import type { PeerChat } from '../../domain/computers/peer-views.ts';
import { type PeerComputer, peerProjectPath } from '../../domain/computers/peers.ts';
import type { RemoteDevice } from '../../domain/computers/remote-control.ts';
import { foldText } from '../../domain/search/text-query.ts';
import { type ChatFilter, type ChatStatusFilter, NO_PROJECT_FILTER } from '../chats/chat-filter.ts';

export interface ListedPeerChat {
  /** Unlike that of any chat of this computer. */
  readonly id: string;
  readonly device: RemoteDevice;
  readonly chat: PeerChat;
  readonly updatedAt: number;
  /** Pins are of the computer on which the chat is. */
  readonly pinned: false;
}

export function listedPeerChats(
  computers: readonly Pick<PeerComputer, 'device' | 'chats'>[],
): readonly ListedPeerChat[] {
  return computers.flatMap(({ device, chats }) =>
    chats.map(chat => ({
      id: `${device.id}:${chat.id}`,
      device,
      chat,
      updatedAt: chat.updatedAt,
      pinned: false as const,
    })),
  );
}

export function filterPeerChats(
  listed: readonly ListedPeerChat[],
  { query, status, project }: ChatFilter,
  titleOf: (chat: PeerChat) => string,
): readonly ListedPeerChat[] {
  const wanted = foldText(query).trim();
  return listed.filter(({ device, chat }) => {
    const own = chat.project ? peerProjectPath(device.id, chat.project) : NO_PROJECT_FILTER;
    const labels = [chat.title, titleOf(chat)].map(title => `${title} ${chat.project ?? ''}`);
    return (
      peerChatMatches(chat, status) &&
      (project === '' || project === own) &&
      labels.some(label => foldText(label).includes(wanted))
    );
  });
}

export function peerChatMatches(
  chat: Pick<PeerChat, 'status' | 'waiting'>,
  filter: ChatStatusFilter,
): boolean {
  if (filter === 'awaiting') return isPeerChatAwaiting(chat);
  return filter === 'all' || filter === chat.status;
}

export function isPeerChatAwaiting({
  status,
  waiting,
}: Pick<PeerChat, 'status' | 'waiting'>): boolean {
  return waiting > 0 || status === 'awaiting';
}
