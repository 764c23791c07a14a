/** Chats on servers: what the user finds there, and what they allow its agents. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export type RemoteChatMethods = Pick<
  PortHandlers<'remote'>,
  'remote.sessions' | 'remote.attach' | 'remote.applyPolicy' | 'remote.quoteCloudAction'
>;

export function remoteChatMethods({
  servers,
  gates,
}: Pick<PortContext, 'servers' | 'gates'>): RemoteChatMethods {
  return {
    async 'remote.sessions'(id, directory, environmentId) {
      const { remoteAgent, ownedRemoteDirectory } = await servers.load();
      const owned = await ownedRemoteDirectory(id, directory);
      return remoteAgent.sessions.list(id, owned, environmentId);
    },
    async 'remote.attach'(settings, sessionId, asked) {
      const { remoteAgent, remoteTaskSettings } = await servers.load();
      const title = asked?.trim() || undefined;
      return remoteAgent.attachSession(await remoteTaskSettings(settings), sessionId, { title });
    },
    async 'remote.applyPolicy'(chatId, approvals) {
      const { remoteAgent } = await servers.load();
      await remoteAgent.settings.applyPolicy(gates.knownChat(chatId), approvals);
    },
    async 'remote.quoteCloudAction'(chatId, action, messageId) {
      const { remoteAgent } = await servers.load();
      return remoteAgent.quoteCloudAction(chatId, action, messageId ?? null);
    },
  };
}
