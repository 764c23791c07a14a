/** What an event changes in the state. Events that concern no slice of it change nothing. */
import type { AgentEvent } from '../../domain/agent/agent-events.ts';
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import type { ScheduledEvent, ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import type { AppState } from './app-state.ts';
import type { StateChange } from './app-store.ts';
import { applyRecordChanges, withEntry } from './record-changes.ts';

export function afterAgentEvent(event: AgentEvent, state: AppState): StateChange {
  switch (event.type) {
    case 'chats.reset':
      return {
        chats: event.chats,
        chatsRead: true,
        activeChatId: stillActive(event.chats, state),
      };
    case 'chat.updated':
      return { chats: applyRecordChanges(state.chats, [[event.chat.id, event.chat]]) };
    case 'chat.removed':
      return withoutChat(event.chatId, state);
    case 'queue.updated':
      return { queues: withEntry(state.queues, event.chatId, event.queue) };
    case 'chat.network':
      return { network: withEntry(state.network, event.chatId, event.retry) };
    case 'chat.reconfiguring':
      return { reconfiguring: withEntry(state.reconfiguring, event.chatId, event.phase) };
    default:
      return {};
  }
}

export function afterScheduledEvent(
  event: ScheduledEvent,
  { scheduledTasks }: AppState,
): StateChange {
  switch (event.type) {
    case 'reset':
      return { scheduledTasks: event.tasks };
    case 'removed':
      return { scheduledTasks: applyRecordChanges(scheduledTasks, [[event.id, null]]) };
    case 'updated':
      return { scheduledTasks: withTask(scheduledTasks, event.task) };
  }
}

function stillActive(
  chats: readonly ChatRecord[],
  { activeChatId }: AppState,
): AppState['activeChatId'] {
  return chats.some(chat => chat.id === activeChatId) ? activeChatId : null;
}

/** Everything that is kept for each chat goes with it. */
function withoutChat(id: string, state: AppState): StateChange {
  return {
    chats: applyRecordChanges(state.chats, [[id, null]]),
    messages: withEntry(state.messages, id, null),
    messageErrors: withEntry(state.messageErrors, id, null),
    subagents: withEntry(state.subagents, id, null),
    subagentErrors: withEntry(state.subagentErrors, id, null),
    queues: withEntry(state.queues, id, null),
    network: withEntry(state.network, id, null),
    reconfiguring: withEntry(state.reconfiguring, id, null),
    activeChatId: state.activeChatId === id ? null : state.activeChatId,
    ui: {
      ...state.ui,
      openFiles: withEntry(state.ui.openFiles, id, null),
      fileRequest: state.ui.fileRequest?.chatId === id ? null : state.ui.fileRequest,
    },
  };
}

/** The newest task comes first. */
function withTask(tasks: readonly ScheduledTask[], task: ScheduledTask): readonly ScheduledTask[] {
  const known = tasks.some(({ id }) => id === task.id);
  return known ? applyRecordChanges(tasks, [[task.id, task]]) : [task, ...tasks];
}
