/** Builds what works with the user's servers, and ties it together. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import { developmentSwitches } from '../../development-switches.ts';
import type { ServiceEmitter } from '../../services/log/service-emitter.ts';
import type { MemoryService } from '../../services/memory/memory-service.ts';
import type { SchedulerService } from '../../services/schedules/scheduler-service.ts';
import { RemoteAgentService } from '../../services/server-chats/remote-agent-service.ts';
import { RemoteCloudService } from '../../services/servers/cloud/remote-cloud-service.ts';
import { RemoteConnections } from '../../services/servers/connections/remote-connections.ts';
import { removeRemoteConnection } from '../../services/servers/connections/remove-connection.ts';
import type { SavedServers } from '../../services/servers/connections/saved-servers.ts';
import { RunDiscovery } from '../../services/servers/jobs/discovery/run-discovery.ts';
import { RemoteJobsService } from '../../services/servers/jobs/remote-jobs-service.ts';
import { ProjectFilesService } from '../../services/servers/projects/project-files-service.ts';
import { RemoteCloudStorage } from '../../services/servers/storage/remote-cloud-storage.ts';
import type { Profile } from '../open-profile.ts';
import {
  type AccountServerActions,
  accountServerActions,
  fenceOff,
} from './account-server-actions.ts';
import {
  type AccountServers,
  type AccountServersOptions,
  createAccountServers,
} from './create-account-servers.ts';
import {
  createRemoteProjects,
  type RemoteProjectServices,
  type RemoteProjectsOptions,
} from './create-remote-projects.ts';
import {
  createServerFeatures,
  type ServerFeatures,
  type ServerFeaturesOptions,
} from './create-server-features.ts';
import { createServerWorkspace, type ServerWorkspace } from './create-server-workspace.ts';
import { standInPort } from './stand-in-port.ts';

export interface RemoteOptions
  extends AccountServersOptions,
    Omit<RemoteProjectsOptions, 'platform'>,
    Pick<ServerFeaturesOptions, 'skills'>,
    Pick<Profile, 'send'> {
  readonly memory: Pick<MemoryService, 'instructions'>;
  /** The tasks of this computer that servers may take over. */
  readonly scheduler: () => Pick<SchedulerService, 'claimRemoteHandoff' | 'ownerChanged'>;
  /** What the agents on servers tell. */
  readonly events: ServiceEmitter<AgentEvent>;
}

export interface RemoteServices
  extends RemoteProjectServices,
    Omit<ServerWorkspace, 'close'>,
    Omit<ServerFeatures, 'close' | 'forgetServerSignIns'> {
  readonly remoteConnections: RemoteConnections;
  readonly projectFiles: ProjectFilesService;
  readonly accountServers: AccountServers;
  readonly accountServerActions: AccountServerActions;
  readonly remoteCloud: RemoteCloudService;
  readonly cloudStorage: RemoteCloudStorage;
  /** Runs the chats on servers. */
  readonly remoteAgent: RemoteAgentService;
  readonly jobs: RemoteJobsService;
  readonly runDiscovery: RunDiscovery;
  /** Forgets the server with all that this computer keeps of it. */
  readonly removeConnection: (connectionId: string) => Promise<void>;
  readonly close: () => Promise<void>;
  /** Ends the sign-ins that are made for servers. */
  readonly closeConnectors: () => Promise<void>;
}

export function createRemote(options: RemoteOptions, saved: SavedServers): RemoteServices {
  const { platform, settings, store, send, account, memory, events, scheduler } = options;
  const remoteConnections = new RemoteConnections(
    store,
    account.vault,
    platform.packaged ? undefined : standInPort,
    saved,
  );
  const projectFiles = new ProjectFilesService(remoteConnections, store);
  remoteConnections.setProjectFiles(projectFiles);
  const projects = createRemoteProjects(options, {
    remoteConnections,
    projectFiles,
    ownsDirectory: (...place) => remoteAgent.ownsDirectory(...place),
  });
  const remoteAgent = new RemoteAgentService({
    store,
    connections: remoteConnections,
    language: () => settings.language(),
    events,
    projects: projects.forChats,
  });
  remoteAgent.prompts.customAgents = () => settings.doc.agents ?? [];
  remoteAgent.prompts.globalInstructions = () => memory.instructions();
  const {
    close: closeConnectors,
    forgetServerSignIns,
    ...features
  } = createServerFeatures(options, remoteConnections);
  remoteAgent.prompts.prepareSkills = (...task) => features.skills.prepare(...task);
  const { close: closeWorkspace, ...workspace } = createServerWorkspace({
    store,
    send,
    connections: remoteConnections,
    remoteAgent,
    projectFiles,
  });
  remoteConnections.subscribe(
    together(() => send({ port: 'remote', connections: remoteConnections.list() })),
  );
  const jobs = new RemoteJobsService({
    store,
    connections: remoteConnections,
    claimLocalTask: (...task) => scheduler().claimRemoteHandoff(...task),
    ownerChanged: taskId => scheduler().ownerChanged(taskId),
  });
  const runDiscovery = new RunDiscovery({
    store,
    connections: remoteConnections,
    jobs,
    agent: remoteAgent,
  });
  runDiscovery.start();
  const accountServers = createAccountServers(options, remoteConnections);
  const { link, sync } = accountServers;
  const remoteCloud = new RemoteCloudService({
    auth: account.auth,
    connections: remoteConnections,
    readCatalog: () => cloudCatalog(platform),
  });
  return {
    ...projects,
    ...workspace,
    ...features,
    remoteConnections,
    projectFiles,
    remoteCloud,
    cloudStorage: new RemoteCloudStorage(remoteConnections),
    remoteAgent,
    jobs,
    runDiscovery,
    accountServers,
    accountServerActions: accountServerActions({
      ...options,
      connections: remoteConnections,
      browser: workspace.remoteBrowser,
      accountServers,
      removeConnection,
      forgetProject: projects.forgetProject,
    }),
    removeConnection,
    async close() {
      sync.stop();
      runDiscovery.stop();
      projects.remoteProjects.close();
      projectFiles.close();
      remoteAgent.shutdown();
      closeWorkspace();
      remoteConnections.close();
      await link.close();
    },
    closeConnectors,
  };

  async function removeConnection(id: string): Promise<void> {
    const { kind } = remoteConnections.get(id);
    await removeRemoteConnection({
      fence: () => fenceOff(id, accountServers),
      detach: async () => {
        if (kind === 'opencode') await link.detachConnection(id);
      },
      cleanups: [
        () => workspace.remoteTerminals.forgetConnection(id),
        () => jobs.forgetConnection(id),
        () => remoteAgent.forgetConnection(id),
        ...projects.cleanupsFor(id),
        () => forgetServerSignIns(id),
      ],
      remove: () => remoteConnections.remove(id),
    });
  }
}

/** After a start all servers begin to connect at once: the windows hear of that in one piece. */
function together(tell: () => void): () => void {
  let isWaiting = false;
  return () => {
    if (isWaiting) return;
    isWaiting = true;
    queueMicrotask(() => {
      isWaiting = false;
      tell();
    });
  };
}

/** The regions of the managed cloud that are shipped with the application, if any. */
async function cloudCatalog({
  packaged,
  resourcesPath,
  appPath,
}: RemoteOptions['platform']): Promise<unknown> {
  const { cloudCatalog: standIn } = developmentSwitches(process.env, packaged);
  if (standIn) return JSON.parse(standIn);
  const folder = packaged ? resourcesPath : join(appPath, 'build');
  return JSON.parse(await readFile(join(folder, 'cloud-catalog.json'), 'utf8'));
}
