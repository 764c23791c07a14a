/** What the user has beside a chat on a server: its files, its pages, its terminals. */
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { isListed } from '../../../domain/chats/chat-rules.ts';
import { executionTargetOf } from '../../../domain/tasks/task-settings.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { log } from '../../services/log/log.ts';
import type { RemoteAgentService } from '../../services/server-chats/remote-agent-service.ts';
import type { RemoteConnections } from '../../services/servers/connections/remote-connections.ts';
import { RemoteBrowserService } from '../../services/servers/previews/remote-browser-service.ts';
import { RemotePreviewServers } from '../../services/servers/previews/remote-preview-servers.ts';
import type { ProjectFilesService } from '../../services/servers/projects/project-files-service.ts';
import { RemoteTerminalService } from '../../services/servers/terminals/remote-terminal-service.ts';
import { RemoteRepository } from '../../services/servers/workspace/remote-repository.ts';
import { RemoteWorkspaceService } from '../../services/servers/workspace/remote-workspace-service.ts';
import type { Profile } from '../open-profile.ts';

export interface ServerWorkspaceOptions extends Pick<Profile, 'store' | 'send'> {
  readonly connections: RemoteConnections;
  readonly remoteAgent: RemoteAgentService;
  readonly projectFiles: ProjectFilesService;
}

export type ServerWorkspace = ReturnType<typeof createServerWorkspace>;

export function createServerWorkspace({
  store,
  send,
  connections,
  remoteAgent,
  projectFiles,
}: ServerWorkspaceOptions) {
  const { authority, events } = remoteAgent;
  const remoteWorkspace = new RemoteWorkspaceService({ authority, connections, projectFiles });
  const remotePreviewServers = new RemotePreviewServers(connections);
  const remoteTerminals = new RemoteTerminalService({
    store,
    authority,
    connections,
    events,
    emit: event => send({ port: 'terminal', event }),
  });
  const putAway = new Set(
    store
      .listChats()
      .filter(chat => !isListed(chat))
      .map(({ id }) => id),
  );
  const unfollow = events.subscribe(event => {
    if (event.type === 'chat.removed') putAway.delete(event.chatId);
    if (event.type !== 'chat.updated') return;
    const { id } = event.chat;
    if (isListed(event.chat)) putAway.delete(id);
    else if (!putAway.has(id)) {
      putAway.add(id);
      void stopPreviewServers(id);
    }
  });

  return {
    remoteWorkspace,
    remoteRepository: new RemoteRepository(remoteWorkspace, projectFiles),
    remotePreviewServers,
    remoteBrowser: new RemoteBrowserService({ connections }),
    remoteTerminals,

    /** The chat is about to be deleted, and what it has running on its server ends with it. */
    async chatGoes(chatId: string): Promise<void> {
      // Where they are is known by now. A server may take a quarter of an hour to stop them.
      void stopPreviewServers(chatId);
      await remoteTerminals.closeForChat(chatId);
    },

    close(): void {
      unfollow();
      remoteTerminals.detachAll();
    },
  };

  /** Those of a directory belong to all chats that work there. */
  async function stopPreviewServers(chatId: string): Promise<void> {
    try {
      const binding = authority.binding(chatId);
      const { environmentId, connectionId, directory } = binding;
      const isShared = store
        .listChats()
        .some(chat => chat.id !== chatId && isListed(chat) && isAt(chat, binding));
      if (environmentId !== null || isShared) return;
      await remotePreviewServers.stopAll(chatId, { connectionId, directory });
    } catch (error) {
      log(`preview servers of server task ${chatId}: ${messageOf(error)}`);
    }
  }
}

function isAt(
  { settings }: ChatRecord,
  place: { readonly connectionId: string; readonly directory: string },
): boolean {
  const target = executionTargetOf(settings);
  return (
    target.kind === 'remote' &&
    target.connectionId === place.connectionId &&
    target.directory === place.directory
  );
}
