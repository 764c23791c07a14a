/** What the user does with whole chats, wherever their start stands. */

import { chatIdForRequest } from '../../../domain/chats/chat-ids.ts';
import type { ChatRecord, UserMessage } from '../../../domain/chats/chat-records.ts';
import { isBusy } from '../../../domain/chats/chat-rules.ts';
import { isQueuedOnServer } from '../../../domain/servers/server-tasks.ts';
import { executionTargetOf, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import type { PortContext } from '../../ports/port-context.ts';
import type { StartCancellation } from '../../services/chats/chat-starts.ts';
import type { MessageFile } from '../../services/chats/execution/agent-port.ts';
import { allFiles } from './message-files.ts';

export type UserChatServices = Pick<
  PortContext,
  'agent' | 'chats' | 'servers' | 'gates' | 'store' | 'attachmentRegistry'
>;

/** Makes a chat where its settings say. */
export async function createChat(
  services: UserChatServices,
  settings: TaskSettings,
  requestId?: string,
): Promise<ChatRecord> {
  if (executionTargetOf(settings).kind === 'remote') {
    const { remoteAgent, remoteTaskSettings } = await services.servers.load();
    return remoteAgent.sessions.create(await remoteTaskSettings(settings), requestId);
  }
  return services.gates.localOnly(() => createLocalChat(services, settings, requestId))();
}

/** Once its settings have passed every check. */
async function createLocalChat(
  { agent, gates, store }: UserChatServices,
  settings: TaskSettings,
  requestId: string | undefined,
): Promise<ChatRecord> {
  const fenced = await gates.fenceLocalTask(settings);
  const granted = await gates.grantedFolders(fenced, true);
  const service = await agent.load();
  // A request that comes again finds its chat, which the user has confirmed already.
  const made = store.getChat(chatIdForRequest(requestId) ?? '');
  const operation = requestId === undefined ? undefined : `create:${requestId}`;
  const allowed = gates.gateIsolation(granted, made?.settings ?? null, operation);
  return service.createChat(allowed, requestId);
}

/** Makes a chat with its first message, once for each request. */
export async function startChat(
  services: UserChatServices,
  settings: TaskSettings,
  { text, attachments }: Pick<UserMessage, 'text' | 'attachments'>,
  requestId: string,
): Promise<ChatRecord> {
  const { starts, titles } = services.chats;
  const id = `start_${requestId}`;
  const message: UserMessage = { id, role: 'user', createdAt: Date.now(), text, attachments };
  let files: readonly MessageFile[] = [];
  return starts.start(
    { requestId, settings, message },
    {
      create() {
        // Before anything is made: no empty chat is left of a message that can't go.
        files = allFiles(services.attachmentRegistry, text, attachments);
        return createChat(services, settings, requestId);
      },
      send(chat) {
        titles.watch(chat.id);
        return sendByHand(services, chat.id, text, files);
      },
      cancel: (chat, mode) => end(services, chat.id, mode),
    },
  );
}

/** A message that the agent has taken also lets the chat's queue go on. */
export async function sendByHand(
  { chats, store }: Pick<UserChatServices, 'chats' | 'store'>,
  chatId: string,
  text: string,
  files: readonly MessageFile[],
): Promise<boolean> {
  const isTaken = await chats.execution.forChat(chatId).send(chatId, text, files);
  const chat = store.getChat(chatId);
  if (isTaken && chat && !isQueuedOnServer(chat)) chats.queues.manualSend(chatId);
  return isTaken;
}

/** Also a first message that never reached the agent: only the record of the start has it. */
export async function resendMessage(
  services: UserChatServices,
  chatId: string,
  messageId: string,
): Promise<void> {
  const { chats, store, attachmentRegistry } = services;
  const agent = chats.execution.forChat(chatId);
  const known = store.listMessages(chatId);
  const message = chats.starts.messages(chatId, known).find(({ id }) => id === messageId);
  const isWorking = isBusy(store.getChat(chatId)?.status ?? 'idle');
  if (isWorking || message?.role !== 'user' || known.includes(message)) {
    return agent.resend(chatId, messageId);
  }
  const files = allFiles(attachmentRegistry, message.text, message.attachments);
  await sendByHand(services, chatId, message.text, files);
}

/** Stops or removes a chat, also while it is being started: then the start takes back what it made. */
export async function endChat(
  services: UserChatServices,
  chatId: string,
  mode: StartCancellation,
): Promise<void> {
  const isCalledOff = services.chats.starts.cancel(chatId, mode);
  if (!isCalledOff || services.store.getChat(chatId)) await end(services, chatId, mode);
}

async function end(
  { agent, chats, servers, store }: UserChatServices,
  chatId: string,
  mode: StartCancellation,
): Promise<void> {
  const chat = store.getChat(chatId);
  const isLocal = !chat || executionTargetOf(chat.settings).kind === 'local';
  if (!isLocal && mode !== 'stop') await (await servers.load()).chatGoes(chatId);
  if (mode !== 'purge') return chats.execution.forChat(chatId)[mode](chatId);
  await (isLocal ? await agent.load() : (await servers.load()).remoteAgent).purge(chatId);
}
