/** Starts the tasks that agents propose, and tells the agent that proposed one how its turns end. */

import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { ChatRecord, ChatStatus } from '../../../domain/chats/chat-records.ts';
import { isBusy, lastRecapHeadline } from '../../../domain/chats/chat-rules.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { InFlight } from '../../../shared/single-flight.ts';
import type { ExecutionRouter } from '../../services/chats/execution/execution-router.ts';
import type { Store } from '../../services/store/store.ts';
import type { TaskEvents } from './task-events.ts';

export interface ProposalServices {
  readonly store: Pick<Store, 'getChat' | 'listMessages'>;
  readonly execution: Pick<ExecutionRouter, 'forChat'>;
  readonly taskEvents: Pick<TaskEvents, 'post'>;
  /** Of the settings of the task that proposes, with the folders that are still granted. */
  readonly createChat: (settings: TaskSettings) => Promise<ChatRecord>;
}

export interface Proposals {
  /** Gives the chat of a proposal: the same one as long as it is there. */
  start(chatId: string, partId: string): Promise<ChatRecord>;
  onAgentEvent(event: AgentEvent): void;
}

interface ProposedChat {
  readonly parentId: string;
  readonly title: string;
  readonly status: ChatStatus | null;
}

export function createProposals(services: ProposalServices): Proposals {
  const { store, execution, taskEvents, createChat } = services;
  const proposed = new Map<string, ProposedChat>();
  /** The chats of the proposals, by the chat that proposed and the part that shows the proposal. */
  const started = new Map<string, Map<string, string>>();
  const starting = new InFlight<ChatRecord>();

  return {
    async start(parentId, partId) {
      const earlier = store.getChat(started.get(parentId)?.get(partId) ?? '');
      if (earlier && !earlier.deletedAt) return earlier;
      return starting.run(JSON.stringify([parentId, partId]), () => startNew(parentId, partId));
    },
    onAgentEvent(event) {
      if (event.type === 'chat.removed') forget(event.chatId);
      if (event.type === 'chat.updated') follow(event.chat);
    },
  };

  async function startNew(parentId: string, partId: string): Promise<ChatRecord> {
    const parent = store.getChat(parentId);
    if (!parent) throw new VerdalError('task-not-found');
    const { title, brief } = proposalIn(parentId, partId);
    const chat = await createChat(parent.settings);
    proposed.set(chat.id, { parentId, title, status: null });
    try {
      const agent = execution.forChat(chat.id);
      await agent.rename(chat.id, title);
      if (!(await agent.send(chat.id, brief, []))) throw new VerdalError('chat-start-cancelled');
    } catch (error) {
      proposed.delete(chat.id);
      throw error;
    }
    started.set(parentId, (started.get(parentId) ?? new Map()).set(partId, chat.id));
    return store.getChat(chat.id) ?? chat;
  }

  function proposalIn(chatId: string, partId: string) {
    const proposal = store
      .listMessages(chatId)
      .flatMap(message => (message.role === 'assistant' ? message.parts : []))
      .find(part => part.type === 'proposal' && part.id === partId);
    if (proposal?.type !== 'proposal') throw new VerdalError('task-proposal-not-found');
    return proposal;
  }

  function follow({ id, status }: ChatRecord): void {
    const chat = proposed.get(id);
    if (!chat) return;
    proposed.set(id, { ...chat, status });
    const wasBusy = chat.status !== null && isBusy(chat.status);
    if (!wasBusy || (status !== 'done' && status !== 'error')) return;
    const recap = lastRecapHeadline(store.listMessages(id));
    const outcome = recap ?? (status === 'error' ? 'ход закончился ошибкой' : 'ход закончен');
    const text = `Задача «${chat.title}», которую ты предложил, закончила ход: ${outcome}`;
    taskEvents.post(chat.parentId, { source: 'task', text });
  }

  function forget(chatId: string): void {
    proposed.delete(chatId);
    started.delete(chatId);
    for (const [id, { parentId }] of proposed) if (parentId === chatId) proposed.delete(id);
  }
}
