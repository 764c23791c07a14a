/** The one chat of a test that drives the whole application, by what its pages ask for. */
import type {
  AssistantMessage,
  ChatRecord,
  MessageRecord,
} from '../../../src/domain/chats/chat-records.ts';
import type { MessageQueue } from '../../../src/domain/chats/message-queue.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';
import type { App } from './app.ts';

export const ID = `chat_req_${'0a'.repeat(16)}`;

export async function startChat(app: App): Promise<ChatRecord> {
  await app.call('sandbox.confirmHostAccess', `create:${ID}`);
  return (await app.call('agent.startChat', DEFAULT_TASK_SETTINGS, 'Hello', [], ID)) as ChatRecord;
}

export async function statusOf(app: App, chatId = ID): Promise<ChatRecord['status'] | undefined> {
  const chats = (await app.call('agent.listChats')) as readonly ChatRecord[];
  return chats.find(({ id }) => id === chatId)?.status;
}

export async function queueOf(app: App): Promise<MessageQueue | undefined> {
  return ((await app.call('agent.queues')) as Record<string, MessageQueue>)[ID];
}

export async function saidIn(app: App): Promise<readonly string[]> {
  const feed = await feedOf(app);
  return feed.flatMap(message => (message.role === 'user' ? message.text : textsOf(message)));
}

export async function feedOf(app: App): Promise<readonly MessageRecord[]> {
  return (await app.call('agent.messages', ID)) as readonly MessageRecord[];
}

function textsOf({ parts }: AssistantMessage): readonly string[] {
  return parts.flatMap(part => (part.type === 'text' ? part.markdown : []));
}
