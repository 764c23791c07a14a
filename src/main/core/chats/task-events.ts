/**
 * Tells agents what the user did not write, without having them answer: a task that they proposed has
 * ended, a server of theirs has stopped. While a chat works its notes wait.
 */
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { isBusy, isListed } from '../../../domain/chats/chat-rules.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { log } from '../../services/log/log.ts';

const MAX_PENDING_EVENTS = 8;

interface TaskEvent {
  /** Who tells it; only the log names it. */
  readonly source: 'server' | 'task';
  readonly text: string;
}

export interface NoticedChats {
  readonly chat: (chatId: string) => ChatRecord | null;
  /** False: the chat can't take it now. */
  readonly appNotice: (chatId: string, text: string) => Promise<boolean>;
}

export interface TaskEvents {
  post(chatId: string, event: TaskEvent): void;
  /** Gives what waits to whoever can tell the agent while it works. */
  take(chatId: string): readonly string[];
  onAgentEvent(event: AgentEvent): void;
}

interface Delivery {
  /** A turn has ended since the last note was tried: the next may pass where that one did not. */
  turnEnded: boolean;
}

export function createTaskEvents({ chat, appNotice }: NoticedChats): TaskEvents {
  /** By chat, the oldest first. */
  const pending = new Map<string, readonly TaskEvent[]>();
  const deliveries = new Map<string, Delivery>();

  return {
    post(chatId, event) {
      if (!isTold(chatId)) return;
      keep(chatId, [...(pending.get(chatId) ?? []), event]);
      deliver(chatId);
    },
    take(chatId) {
      const events = pending.get(chatId) ?? [];
      pending.delete(chatId);
      return events.map(({ text }) => text);
    },
    onAgentEvent(event) {
      if (event.type === 'chat.removed') forget(event.chatId);
      if (event.type === 'chats.reset') {
        pending.clear();
        deliveries.clear();
      }
      if (event.type !== 'chat.updated') return;
      const { id, status } = event.chat;
      if (!isListed(event.chat)) forget(id);
      else if (!isBusy(status)) deliver(id, true);
    },
  };

  function isTold(chatId: string): boolean {
    const stored = chat(chatId);
    return stored !== null && isListed(stored);
  }

  function keep(chatId: string, events: readonly TaskEvent[]): void {
    pending.set(chatId, events.slice(-MAX_PENDING_EVENTS));
  }

  function forget(chatId: string): void {
    pending.delete(chatId);
    deliveries.delete(chatId);
  }

  function deliver(chatId: string, turnEnded = false): void {
    const underWay = deliveries.get(chatId);
    if (underWay) underWay.turnEnded ||= turnEnded;
    else {
      deliverAll(chatId).catch(error => log(`task event for ${chatId}: ${messageOf(error)}`));
    }
  }

  async function deliverAll(chatId: string): Promise<void> {
    const delivery: Delivery = { turnEnded: false };
    deliveries.set(chatId, delivery);
    for (let next = takeOldest(chatId); next; next = takeOldest(chatId)) {
      delivery.turnEnded = false;
      const isTaken = await tell(chatId, next);
      // The chat was put away meanwhile, and its notes with it.
      if (deliveries.get(chatId) !== delivery) return;
      if (isTaken) continue;
      keep(chatId, [next, ...(pending.get(chatId) ?? [])]);
      break;
    }
    deliveries.delete(chatId);
    if (delivery.turnEnded) deliver(chatId);
  }

  /** Null while the chat works. */
  function takeOldest(chatId: string): TaskEvent | null {
    const [oldest, ...others] = pending.get(chatId) ?? [];
    const stored = oldest ? chat(chatId) : null;
    if (!oldest || !stored || isBusy(stored.status)) return null;
    pending.set(chatId, others);
    return oldest;
  }

  async function tell(chatId: string, { source, text }: TaskEvent): Promise<boolean> {
    try {
      return await appNotice(chatId, text);
    } catch (error) {
      log(`task event for ${chatId} (${source}): ${messageOf(error)}`);
      return false;
    }
  }
}
