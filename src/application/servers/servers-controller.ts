/** What the screens do with the user's servers, and with those of the account. */

import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { AccountServer, CloudWorkspace } from '../../domain/servers/account-servers.ts';
import type { CloudQuote } from '../../domain/servers/cloud-records.ts';
import type { CloudStorageEntry } from '../../domain/servers/cloud-storage.ts';
import type {
  RemoteEnvironment,
  RemoteModelEntry,
  RemoteProjectEntry,
} from '../../domain/servers/environments.ts';
import type {
  RemoteConnectionInfo,
  RemoteConnectionInput,
  RemoteRouterState,
} from '../../domain/servers/remote-connections.ts';
import type {
  ApplyOutcome,
  RecoveryEntry,
  ResultReview,
} from '../../domain/servers/result-reviews.ts';
import type { RemoteConnectorInput } from '../../domain/servers/server-connector-input.ts';
import { type RemoteConnector, serverConnectorId } from '../../domain/servers/server-connectors.ts';
import type { RemoteCapabilities, RemoteServerInfo } from '../../domain/servers/server-features.ts';
import type { RemoteSkill } from '../../domain/servers/server-skills.ts';
import type { TransferGrant } from '../../domain/servers/transfer-grants.ts';
import type { ApprovalMode, ExecutionTarget } from '../../domain/tasks/task-settings.ts';
import type { Listener } from '../../shared/emitter.ts';
import type { AppStore } from '../app/app-store.ts';
import type { OptimisticRunner } from '../app/optimistic-runner.ts';
import type { AppPorts } from '../ports/app-ports.ts';
import { EnrollmentDiscovery } from './enrollment-discovery.ts';

/** One without an id is added. */
export type ConnectorSetup = Omit<RemoteConnectorInput, 'id'> &
  Partial<Pick<RemoteConnectorInput, 'id'>>;

/** What a task may use on a server. */
export interface ServerTools {
  readonly capabilities: RemoteCapabilities;
  readonly connectors: readonly RemoteConnector[];
  readonly skills: readonly RemoteSkill[];
}

type Connections = readonly RemoteConnectionInfo[];

export interface StorageState {
  readonly objects: readonly CloudStorageEntry[];
  readonly environments: readonly RemoteEnvironment[];
}

export interface TransferState {
  readonly grants: readonly TransferGrant[];
  readonly environments: readonly RemoteEnvironment[];
  readonly recoveries: readonly RecoveryEntry[];
}

export class ServersController {
  readonly #port: AppPorts['remote'];
  readonly #optimistic: OptimisticRunner | null;

  /** Without a runner nothing is shown before the main process tells it. */
  constructor(port: AppPorts['remote'], optimistic: OptimisticRunner | null = null) {
    this.#port = port;
    this.#optimistic = optimistic;
  }

  list(): Promise<Connections> {
    return this.#port.list();
  }

  subscribe(listener: Listener<Connections>): () => void {
    return this.#port.subscribe(listener);
  }

  /** Saves only a server that can be connected. */
  async add(input: RemoteConnectionInput): Promise<RemoteConnectionInfo> {
    const added = await this.#port.add(input);
    if (added.status === 'connected') return added;
    if (added.status === 'error' || added.status === 'incompatible') {
      await this.#port.remove(added.id);
    }
    throw new VerdalError(added.error ?? 'remote-connection-failed');
  }

  connect(id: string): Promise<RemoteConnectionInfo> {
    const connecting = withStatus(id, 'connecting');
    // How it went is told by the main process.
    return this.#run(id, 'connect', connecting, () => this.#port.connect(id), false);
  }

  disconnect(id: string): Promise<void> {
    return this.#run(id, 'disconnect', withStatus(id, 'disconnected'), () =>
      this.#port.disconnect(id),
    );
  }

  /** Forgets the server on this computer. */
  remove(id: string): Promise<void> {
    const others = (list: Connections) => list.filter(server => server.id !== id);
    return this.#run(id, 'remove', others, () => this.#port.remove(id));
  }

  routerState(id: string): Promise<RemoteRouterState> {
    return this.#port.routerState(id);
  }

  linkRouter(id: string): Promise<RemoteRouterState> {
    return this.#port.linkRouter(id);
  }

  refreshRouter(id: string): Promise<RemoteRouterState> {
    return this.#port.refreshRouter(id);
  }

  cancelLinkRouter(id: string): Promise<RemoteRouterState> {
    return this.#port.cancelLinkRouter(id);
  }

  unlinkRouter(id: string): Promise<RemoteRouterState> {
    return this.#port.unlinkRouter(id);
  }

  serverInfo(id: string): Promise<RemoteServerInfo | null> {
    return this.#port.serverInfo(id);
  }

  /** Where its tasks work that have no project. */
  defaultTarget(id: string): Promise<ExecutionTarget> {
    return this.#port.defaultTarget(id);
  }

  async tools(id: string, directory: string): Promise<ServerTools> {
    const capabilities = await this.#port.capabilities(id, directory);
    const [connectors, skills] = await Promise.all([
      capabilities.connectors ? this.#port.serverConnectors(id, directory) : [],
      capabilities.skills ? this.#port.serverSkills(id, directory) : [],
    ]);
    return { capabilities, connectors, skills };
  }

  serverConnectors(id: string, directory: string): Promise<readonly RemoteConnector[]> {
    return this.#port.serverConnectors(id, directory);
  }

  configureConnector(
    id: string,
    directory: string,
    connector: ConnectorSetup,
  ): Promise<RemoteConnector> {
    const { catalogId } = connector;
    const newId = serverConnectorId(catalogId ?? crypto.randomUUID().replaceAll('-', ''));
    return this.#port.configureConnector(id, directory, { id: newId, ...connector });
  }

  /** The server then runs what this computer ran. */
  publishConnector(id: string, directory: string, connectorId: string): Promise<RemoteConnector> {
    return this.#port.publishConnector(id, directory, connectorId);
  }

  removeConnector(id: string, directory: string, connectorId: string): Promise<void> {
    return this.#port.removeConnector(id, directory, connectorId);
  }

  removeCatalogConnector(id: string, directory: string, catalogId: string): Promise<void> {
    return this.removeConnector(id, directory, serverConnectorId(catalogId));
  }

  serverSkills(id: string, directory: string): Promise<readonly RemoteSkill[]> {
    return this.#port.serverSkills(id, directory);
  }

  publishSkills(
    id: string,
    directory: string,
    names: readonly string[],
  ): Promise<readonly RemoteSkill[]> {
    return this.#port.publishSkills(id, directory, names);
  }

  setServerSkillEnabled(
    id: string,
    directory: string,
    name: string,
    enabled: boolean,
  ): Promise<void> {
    return this.#port.setServerSkillEnabled(id, directory, name, enabled);
  }

  removeServerSkill(id: string, directory: string, name: string): Promise<void> {
    return this.#port.removeServerSkill(id, directory, name);
  }

  models(id: string, directory: string): Promise<readonly RemoteModelEntry[]> {
    return this.#port.models(id, directory);
  }

  capabilities(id: string, directory: string): Promise<RemoteCapabilities> {
    return this.#port.capabilities(id, directory);
  }

  projects(id: string): Promise<readonly RemoteProjectEntry[]> {
    return this.#port.projects(id);
  }

  /** False when the user doesn't want it after all. */
  removeProject(id: string, projectId: string): Promise<boolean> {
    return this.#port.removeProject(id, projectId);
  }

  environments(id: string): Promise<readonly RemoteEnvironment[]> {
    return this.#port.environments(id);
  }

  stopEnvironment(
    id: string,
    environmentId: string,
    generation: number,
  ): Promise<RemoteEnvironment> {
    return this.#port.stopEnvironment(id, environmentId, generation);
  }

  async storageState(id: string): Promise<StorageState> {
    const [objects, environments] = await Promise.all([
      this.#port.cloudStorage(id),
      this.#port.environments(id),
    ]);
    return { objects, environments };
  }

  downloadCloudStorage(id: string, objectId: string): Promise<void> {
    return this.#port.downloadCloudStorage(id, objectId);
  }

  tombstoneCloudStorage(id: string, objectId: string): Promise<void> {
    return this.#port.tombstoneCloudStorage(id, objectId);
  }

  restoreCloudStorage(
    id: string,
    objectId: string,
    environmentId: string,
    requestId: string,
  ): Promise<void> {
    return this.#port.restoreCloudStorage(id, objectId, environmentId, requestId);
  }

  async transferState(id: string): Promise<TransferState> {
    const [grants, environments, recoveries] = await Promise.all([
      this.#port.transfers(),
      this.#port.environments(id),
      this.#port.recoveries(id),
    ]);
    const own = grants.filter(({ connectionId }) => connectionId === id);
    return { grants: own, environments, recoveries };
  }

  /** Null when the user chose no folder. */
  prepareTransfer(id: string, projectId: string): Promise<TransferGrant | null> {
    return this.#port.prepareTransfer(id, projectId);
  }

  publishTransfer(grantId: string): Promise<TransferGrant> {
    return this.#port.publishTransfer(grantId);
  }

  revokeTransfer(grantId: string): Promise<void> {
    return this.#port.revokeTransfer(grantId);
  }

  stageResult(grantId: string, environmentId: string): Promise<ResultReview> {
    return this.#port.stageResult(grantId, environmentId);
  }

  applyResult(reviewId: string, paths: readonly string[]): Promise<ApplyOutcome> {
    return this.#port.applyResult(reviewId, paths);
  }

  recoverResult(recoveryId: string, paths: readonly string[]): Promise<ApplyOutcome> {
    return this.#port.recoverResult(recoveryId, paths);
  }

  /** Replaces what the chat's agent may do on its server. */
  applyPolicy(chatId: string, approvals: ApprovalMode): Promise<void> {
    return this.#port.applyPolicy(chatId, approvals);
  }

  /** What a copy of the chat costs; null where it costs nothing. */
  quoteCloudAction(
    chatId: string,
    action: 'fork' | 'duplicate',
    messageId?: string,
  ): Promise<CloudQuote | null> {
    return this.#port.quoteCloudAction(chatId, action, messageId);
  }

  approveCloudQuote(ref: string): Promise<void> {
    return this.#port.approveCloudQuote(ref);
  }

  accountServers(): Promise<readonly AccountServer[]> {
    return this.#port.accountServers();
  }

  importAccountServer(serverId: string): Promise<RemoteConnectionInfo> {
    return this.#port.importAccountServer(serverId);
  }

  removeAccountServer(serverId: string): Promise<boolean> {
    return this.#port.removeAccountServer(serverId);
  }

  workspace(): Promise<CloudWorkspace | null> {
    return this.#port.workspace();
  }

  ensureWorkspace(): Promise<CloudWorkspace> {
    return this.#port.ensureWorkspace();
  }

  removeWorkspace(workspaceId: string): Promise<boolean> {
    return this.#port.removeWorkspace(workspaceId);
  }

  enrollmentDiscovery(store: AppStore): EnrollmentDiscovery {
    return new EnrollmentDiscovery(this.#port, store);
  }

  #run<Result>(
    id: string,
    intent: string,
    change: (list: Connections) => Connections,
    action: () => Promise<Result>,
    commitOnSuccess = true,
  ): Promise<Result> {
    if (!this.#optimistic) return action();
    return this.#optimistic.run(
      `server:${id}`,
      {
        select: state => state.remoteConnections,
        change: list => ({ remoteConnections: change(list) }),
      },
      action,
      intent,
      commitOnSuccess,
    );
  }
}

function withStatus(id: string, status: RemoteConnectionInfo['status']) {
  return (list: Connections) =>
    list.map(server => (server.id === id ? { ...server, status } : server));
}
