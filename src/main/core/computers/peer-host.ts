/** Makes this application drivable: its services as another computer of the account sees them. */
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { projectLabel } from '../../../domain/computers/peers.ts';
import { RemoteError } from '../../../domain/computers/remote-error.ts';
import { chatProjectPath, projectKey } from '../../../domain/projects/projects.ts';
import { executionTargetOf } from '../../../domain/tasks/task-settings.ts';
import { cutText } from '../../../shared/plain-text.ts';
import type { PeerHost } from '../../services/computers/host/peer-host.ts';
import { workFolderPath } from '../../services/files/work-folders.ts';
import type { Services } from '../create-services.ts';
import { hostPermissions } from '../sandbox/host-permissions.ts';
import { browseDirectory } from './browse-directory.ts';
import { peerAccess } from './peer-access.ts';
import type { PeerAppAccess } from './peer-app-access.ts';
import { peerChatOperations } from './peer-chats.ts';
import { peerFileOperations } from './peer-files.ts';

const PROJECT_NAME_MAX = 120;

export function createPeerHost(services: Services, app: PeerAppAccess): PeerHost {
  const { platform, store, settings, chats, catalog, skills, sandbox, access } = services;
  return {
    ...app,
    ...peerChatOperations(services),
    ...peerFileOperations(services),
    ...peerAccess(services),
    browse: browseDirectory,

    chats: () => store.listChats(),
    chat: chatId => store.getChat(chatId),
    decisions: () => chats.decisions.snapshot().open,
    projectName(chat) {
      const key = chatProjectPath(chat, settings.doc.chatProjects);
      if (key === null) return null;
      const project = settings.doc.projects?.find(one => projectKey(one) === key);
      const name = project ? project.name : (projectLabel(key) ?? null);
      return name && cutText(name, PROJECT_NAME_MAX);
    },
    serverName: connectionId => connectionOf(connectionId)?.name ?? null,
    serverRef,

    async sessionInfo(chatId, refreshCatalog) {
      if (refreshCatalog) await catalog.refresh(true);
      const permissions = await hostPermissions(services);
      const known = await (await skills.load()).list();
      const workRoot = await access.workRoot();
      const chat = store.getChat(chatId);
      if (!chat) throw new RemoteError('unknown-chat');
      const { cost, tokens } = chat;
      const { connectors = [], agents = [] } = settings.doc;
      return {
        workFolder: workFolderPath(workRoot, chatId),
        ...(cost !== undefined && { cost }),
        ...(tokens && { tokens }),
        settings: chat.settings,
        models: [...catalog.list()],
        // An address may hold a key.
        connectors: connectors.map(({ id, name, enabled, status }) => {
          return { id, name, enabled, status, url: '' };
        }),
        skills: known.map(({ name, description, enabled }) => ({ name, description, enabled })),
        agents: agents.map(({ prompt: _, ...agent }) => agent),
        platform: platform.os,
        sandbox: { ...sandbox.current() },
        permissions,
      };
    },
  };

  function connectionOf(connectionId: string) {
    return services.servers.running?.remoteConnections.list().find(({ id }) => id === connectionId);
  }

  /** Only a server of the user's own is reached from elsewhere in the same way. */
  function serverRef(chat: ChatRecord) {
    const target = executionTargetOf(chat.settings);
    if (target.kind === 'local' || target.environmentId !== undefined) return null;
    const connection = connectionOf(target.connectionId);
    const sessionId = store.sessionIdOf(chat.id);
    const isDirect = connection?.kind === 'opencode' && connection.address.startsWith('https://');
    if (!isDirect || sessionId === null) return null;
    const { modelId } = chat.settings;
    return {
      address: connection.address,
      directory: target.directory,
      sessionId,
      ...(modelId && { modelId }),
    };
  }
}
