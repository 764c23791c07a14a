/**
 * Stands between the agents and the windows: what agents tell of their chats goes through here, to
 * the services that start, name and feed chats and gather decisions, and then to the windows.
 */

import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { MessageRecord } from '../../../domain/chats/chat-records.ts';
import { isQueuedOnServer } from '../../../domain/servers/server-tasks.ts';
import { executionTargetOf } from '../../../domain/tasks/task-settings.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { ChatStarts } from '../../services/chats/chat-starts.ts';
import { ChatTitles } from '../../services/chats/chat-titles.ts';
import { MessageQueues } from '../../services/chats/queue/message-queues.ts';
import {
  MessagesOnTheirWay,
  withMessagesOnTheirWay,
} from '../../services/chats/queue/messages-on-their-way.ts';
import { loadStoredQueues, saveStoredQueue } from '../../services/chats/queue/stored-queues.ts';
import { titleCompletion } from '../../services/chats/title-completion.ts';
import type { DecisionHub } from '../../services/decisions/decision-hub.ts';
import { log } from '../../services/log/log.ts';
import { ServiceEmitter } from '../../services/log/service-emitter.ts';
import type { TaskNotifications } from '../../services/notifications/task-notifications.ts';
import type { LocalAgent } from '../agent/local-agent.ts';
import { createDecisions, type DecisionServices } from './create-decisions.ts';
import { WorkingChats } from './working-chats.ts';

export interface ChatEventServices extends DecisionServices {
  /** Of the agents here and on servers. */
  readonly agents: readonly Pick<LocalAgent, 'events'>[];
  readonly notifications: TaskNotifications;
}

export interface ChatEvents {
  readonly starts: ChatStarts;
  readonly titles: ChatTitles;
  readonly queues: MessageQueues;
  readonly onTheirWay: MessagesOnTheirWay;
  readonly decisions: DecisionHub;
  /** The listener hears how many chats are at work: at once when that is known, then each change. */
  onActivity(listener: (count: number) => void): void;
  /** Nothing that agents tell is heard any more, and nothing that waits is sent. */
  dispose(): void;
}

export function createChatEvents(services: ChatEventServices): ChatEvents {
  const { store, account, catalog, execution, agents, notifications, send } = services;
  const starts = new ChatStarts(store);
  starts.sweep();
  const decisions = createDecisions(services);
  const titles = new ChatTitles({
    chat: chatId => store.getChat(chatId),
    messages: async chatId => execution.forChat(chatId).messages(chatId),
    localMessages(chatId) {
      const settings = store.getChat(chatId)?.settings;
      const isRemote = settings && executionTargetOf(settings).kind === 'remote';
      return isRemote ? null : store.listMessages(chatId);
    },
    complete: titleCompletion(account, () => catalog.list()),
    rename: async (chatId, title) => execution.forChat(chatId).rename(chatId, title),
    log,
  });
  const onTheirWay = new MessagesOnTheirWay(store);
  const queues = new MessageQueues(
    {
      send: (chatId, message) =>
        onTheirWay.keepUntilShown(chatId, message, () =>
          execution.forChat(chatId).send(chatId, message.text, message.payload),
        ),
      readSession: async chatId => execution.forChat(chatId).readSession(chatId),
      stop: async chatId => execution.forChat(chatId).stop(chatId),
      status(chatId) {
        const chat = store.getChat(chatId);
        return chat && !chat.deletedAt && !isQueuedOnServer(chat) ? chat.status : null;
      },
      messages: chatId => store.listMessages(chatId),
      persist: (chatId, queue) => saveStoredQueue(store, chatId, queue),
      changed: (chatId, queue) =>
        send({ port: 'agent', event: { type: 'queue.updated', chatId, queue } }),
    },
    withMessagesOnTheirWay(store, loadStoredQueues(store)),
  );

  const working = new WorkingChats(() => store.busyChats());

  /** They hear of an event in this order; one that fails keeps nothing from the others. */
  const listeners = new ServiceEmitter<AgentEvent>();
  listeners.subscribe(event => decisions.onAgentEvent(event));
  listeners.subscribe(tellOnTheirWay);
  listeners.subscribe(tellQueues);
  listeners.subscribe(tellTitles);
  listeners.subscribe(tellNotifications);
  listeners.subscribe(event => working.onAgentEvent(event));
  listeners.subscribe(event => send({ port: 'agent', event }));
  const subscriptions = agents.map(({ events }) =>
    events.subscribe(event => listeners.emit(withFirstMessage(event))),
  );

  return {
    starts,
    titles,
    queues,
    onTheirWay,
    decisions,
    onActivity: listener => working.onActivity(listener),
    dispose() {
      for (const unsubscribe of subscriptions) unsubscribe();
      starts.close();
      onTheirWay.close();
      queues.dispose();
      working.close();
      decisions.dispose();
    },
  };

  /** Until the engine shows the first message of a new chat, the windows get it from its start. */
  function withFirstMessage(event: AgentEvent): AgentEvent {
    try {
      if (event.type === 'messages.reset') return feedEvent(event.chatId, event.messages);
      const isRequest = event.type === 'message.updated' && event.message.role === 'user';
      if (!isRequest || !starts.needsHistoryMerge(event.chatId)) return event;
      return feedEvent(event.chatId, store.listMessages(event.chatId));
    } catch (error) {
      log(`the first message of a chat was not merged: ${messageOf(error)}`);
      return event;
    }
  }

  function feedEvent(chatId: string, feed: Parameters<ChatStarts['messages']>[1]): AgentEvent {
    return { type: 'messages.reset', chatId, messages: starts.messages(chatId, feed, true) };
  }

  function tellOnTheirWay(event: AgentEvent): void {
    if (event.type === 'message.updated') onTheirWay.shown(event.chatId, [event.message]);
    else if (event.type === 'messages.reset') onTheirWay.shown(event.chatId, event.messages);
    else if (event.type === 'chat.removed') onTheirWay.forget(event.chatId);
  }

  function tellQueues(event: AgentEvent): void {
    if (event.type === 'chat.removed') queues.forget(event.chatId);
    if (event.type !== 'chat.updated') return;
    const { id, status, deletedAt } = event.chat;
    if (!isQueuedOnServer(event.chat)) queues.statusChanged(id, deletedAt ? null : status);
    if (deletedAt) queues.forget(id);
  }

  function tellTitles(event: AgentEvent): void {
    if (event.type === 'chat.updated') titles.onChat(event.chat);
    if (event.type !== 'chat.removed') return;
    titles.forget(event.chatId);
    starts.forgetHistory(event.chatId);
  }

  function tellNotifications(event: AgentEvent): void {
    if (event.type === 'chat.updated') notifications.onChat(event.chat);
    else if (event.type === 'chat.removed') notifications.forget(event.chatId);
    else if (event.type === 'chats.reset') notifications.reset();
    else if (event.type === 'message.updated') tellSentFiles(event.chatId, event.message);
    else if (event.type === 'messages.reset') tellSentFiles(event.chatId, event.messages.at(-1));
  }

  function tellSentFiles(chatId: string, message: MessageRecord | undefined): void {
    if (message?.role !== 'assistant' || message.status !== 'running') return;
    for (const part of message.parts) {
      if (part.type !== 'file' || !part.sent) continue;
      notifications.fileSent(chatId, part.id, part.path, part.caption);
    }
  }
}
