/** What the user does with chats, and with the agents that work in them. */
import { remoteWorkspacePath } from '../../../domain/servers/remote-workspace-path.ts';
import { executionTargetOf, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { sendableContent } from '../../core/chats/message-files.ts';
import {
  createChat,
  endChat,
  resendMessage,
  sendByHand,
  startChat,
  type UserChatServices,
} from '../../core/chats/user-chats.ts';
import type { PortHandlers } from '../port-arguments.ts';
import { fail } from '../validators/ipc-validate.ts';
import { chatRoutes } from './file-routes.ts';
import { messageQueueMethods } from './message-queues.ts';

export function agentMethods(services: UserChatServices): PortHandlers<'agent'> {
  const { agent, chats, gates, servers, store, attachmentRegistry } = services;
  const { execution, starts, proposals } = chats;
  const byChat = chatRoutes(services);
  const forChat = (chatId: string) => execution.forChat(chatId);
  return {
    ...messageQueueMethods(services),

    'agent.listChats': async () => store.listChats(),
    'agent.search': async query => store.searchMessages(query),
    async 'agent.messages'(chatId, newest) {
      // What an undo hides is known only from the message at which it begins.
      if (newest !== undefined && !store.getChat(chatId)?.revertedFrom) {
        const last = store.lastMessages(chatId, newest);
        if (last.length === newest) return last;
      }
      return starts.messages(chatId, await forChat(chatId).messages(chatId));
    },
    'agent.subagents': chatId => forChat(chatId).subagents(chatId),

    'agent.createChat': (...chat) => createChat(services, ...chat),
    'agent.startChat': (settings, text, attachments, requestId) =>
      startChat(services, settings, { text, attachments }, requestId),
    'agent.startProposal': async (chatId, partId) =>
      proposals.start(gates.knownChat(chatId), partId),
    'agent.stop': chatId => endChat(services, chatId, 'stop'),
    'agent.remove': chatId => endChat(services, chatId, 'remove'),
    'agent.purge': chatId => endChat(services, chatId, 'purge'),

    async 'agent.send'(chatId, text, attachments) {
      if (!store.getChat(chatId)) return fail('unknown chat');
      const content = sendableContent(attachmentRegistry, text, attachments);
      return chats.onTheirWay.keepUntilShown(chatId, content, () =>
        sendByHand(services, chatId, text, content.payload),
      );
    },
    'agent.resend': (chatId, messageId) => resendMessage(services, chatId, messageId),
    'agent.compact': chatId => forChat(chatId).compact(chatId),
    'agent.stopActivity': (chatId, id) => forChat(chatId).stopActivity(chatId, id),
    'agent.answerPermission': (chatId, ...answer) =>
      forChat(chatId).answerPermission(chatId, ...answer),
    'agent.answerQuestion': (chatId, ...answer) =>
      forChat(chatId).answerQuestion(chatId, ...answer),
    'agent.dismissQuestion': (chatId, partId) => forChat(chatId).dismissQuestion(chatId, partId),

    'agent.revertPreview': (chatId, messageId) => forChat(chatId).revertPreview(chatId, messageId),
    'agent.revert': (chatId, messageId) => forChat(chatId).revert(chatId, messageId),
    'agent.unrevert': chatId => forChat(chatId).unrevert(chatId),
    'agent.taskChanges': byChat(
      async chatId => (await agent.load()).taskChanges(gates.knownChat(chatId)),
      async chatId => (await servers.load()).remoteRepository.taskChanges(chatId),
    ),
    'agent.taskDiff': async (chatId, folder, file) =>
      byChat(
        async id => (await agent.load()).taskDiff(gates.knownChat(id), folder, file),
        async id => (await servers.load()).remoteRepository.diff(remoteWorkspacePath(id), file),
      )(chatId),

    'agent.rename': (chatId, title) => forChat(chatId).rename(chatId, title),
    'agent.pin': (chatId, pinned) => forChat(chatId).pin(chatId, pinned),
    'agent.duplicate': chatId => forChat(chatId).duplicate(chatId),
    'agent.fork': (chatId, messageId) => forChat(chatId).fork(chatId, messageId),
    'agent.archive': (chatId, archived) => forChat(chatId).archive(chatId, archived),
    'agent.restore': chatId => forChat(chatId).restore(chatId),

    async 'agent.updateSettings'(chatId, requested, hostSelection) {
      const stored = store.getChat(chatId) ?? fail('unknown chat');
      if (executionTargetOf(stored.settings).kind === 'remote') {
        const { remoteAgent, remoteTaskSettings } = await servers.load();
        await remoteAgent.settings.update(chatId, await remoteTaskSettings(requested));
      } else await updateLocalSettings(chatId, requested, hostSelection);
    },

    'agent.languageToolStatus': chatId => forChat(chatId).languageToolStatus(chatId),
    'agent.languageServerCache': async () => (await agent.load()).languageServerCache(),
    'agent.clearLanguageServerCache': async () => (await agent.load()).clearLanguageServerCache(),
  };

  async function updateLocalSettings(
    chatId: string,
    requested: TaskSettings,
    hostSelection: string | undefined,
  ): Promise<void> {
    const service = await gates.localOnly(agent.load)();
    const operation = ['chat', chatId, hostSelection].filter(part => part !== undefined);
    await service.updateSettings(chatId, requested, async settings => {
      const granted = await gates.grantedFolders(settings, true);
      const chat = store.getChat(chatId);
      const allowed = gates.gateIsolation(granted, chat?.settings ?? null, operation.join(':'));
      return gates.fenceLocalTask(allowed, chat?.folder);
    });
  }
}
