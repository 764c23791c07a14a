/** The user's servers: the one place that knows them, connects them and gives access to them. */
import { z } from 'zod';
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { CloudImage, CloudQuote } from '../../../../domain/servers/cloud-records.ts';
import {
  managedModelSchema,
  type RemoteEnvironment,
  type RemoteModelEntry,
  type RemoteProjectEntry,
} from '../../../../domain/servers/environments.ts';
import {
  type NameSource,
  type RemoteConnectionInfo,
  type RemoteConnectionInput,
  type RemoteRouterState,
  remoteConnectionInputSchema,
  remoteRouterStateSchema,
} from '../../../../domain/servers/remote-connections.ts';
import {
  type RemoteCapabilities,
  type RemoteServerInfo,
  remoteCapabilitiesSchema,
  remoteServerInfoSchema,
} from '../../../../domain/servers/server-features.ts';
import {
  DIRECT_PROJECTS_DIRECTORY,
  MANAGED_WORKSPACE_DIRECTORY,
} from '../../../../domain/servers/server-tasks.ts';
import type { Listener } from '../../../../shared/emitter.ts';
import type { ExecutionTarget } from '../../../../shared/remote-input-schema.ts';
import { equal, messageOf } from '../../../../shared/unknown-values.ts';
import type { Vault } from '../../account/vault.ts';
import { log } from '../../log/log.ts';
import type { Store } from '../../store/store.ts';
import { CloudControl, type CloudOptions } from '../cloud/cloud-control.ts';
import type { ControlPayload } from '../control/control-body.ts';
import type { ControlOperation } from '../control/control-operations.ts';
import { DirectServerControl } from '../control/direct-server-control.ts';
import {
  ManagedTransfers,
  type ResultSource,
  type TransferRemote,
} from '../transfers/managed-transfers.ts';
import type { LoopbackPorts } from '../transport/remote-fetch.ts';
import { assertGrantWindow } from './cloud-grants.ts';
import {
  type ProjectFiles,
  REFRESHABLE,
  type RenewCloudGrant,
  type RouterLink,
} from './collaborators.ts';
import { certificatesIn, connectionIdentity } from './connection-identity.ts';
import { Connector } from './connector.ts';
import type { CloudGrantContext, RemoteCredential } from './credential.ts';
import { ServerEnvironments } from './environments.ts';
import { ServerManagement } from './management.ts';
import type { RemoteClients } from './remote-clients.ts';
import { SavedServers } from './saved-servers.ts';
import { ServerAccess } from './server-access.ts';
import { ServerCredentials } from './server-credentials.ts';

/** How servers answer that don't know an operation. */
const NOT_OFFERED = ['remote-server-features-unavailable', 'unknown-control-operation'];
const CAPABILITIES_MS = 30_000;
const modelsSchema = z.array(managedModelSchema).max(10_000);

interface KnownCapabilities {
  readonly connectionId: string;
  readonly capabilities: RemoteCapabilities;
  readonly until: number;
}

export class RemoteConnections {
  readonly #saved: SavedServers;
  readonly #credentials: ServerCredentials;
  readonly #access: ServerAccess;
  readonly #connector: Connector;
  readonly #management: ServerManagement;
  readonly #environments: ServerEnvironments;
  readonly #transfers: ManagedTransfers;
  readonly #cloud: CloudControl;
  readonly #control: DirectServerControl;
  readonly #capabilities = new Map<string, KnownCapabilities>();
  /** By server, as it last listed them. */
  readonly #ownDirectories = new Map<string, ReadonlySet<string>>();
  #routerLink: RouterLink | undefined;
  #projectFiles: ProjectFiles | undefined;

  constructor(
    store: Store,
    vault: Vault,
    loopbackPorts?: LoopbackPorts,
    saved = new SavedServers(store),
  ) {
    const credentials = new ServerCredentials(saved, vault);
    const access = new ServerAccess({ saved, credentials, loopbackPorts });
    const management = new ServerManagement(saved, access);
    this.#saved = saved;
    this.#credentials = credentials;
    this.#access = access;
    this.#management = management;
    this.#connector = new Connector({
      saved,
      credentials,
      access,
      onConnected: server => this.#checkRouter(server),
    });
    this.#cloud = new CloudControl(store, this);
    const cloud = this.#cloud;
    this.#environments = new ServerEnvironments({ store, saved, access, management, cloud });
    this.#transfers = new ManagedTransfers({ saved, access, management });
    this.#control = new DirectServerControl(async (id, directory) => {
      this.assertDirect(id);
      return this.clients(id, directory);
    });
    this.#identifySaved();
  }

  setRouterLink(link: RouterLink): void {
    this.#routerLink = link;
  }

  setProjectFiles(files: ProjectFiles): void {
    this.#projectFiles = files;
  }

  setCloudRenewal(renew: RenewCloudGrant): void {
    this.#connector.setCloudRenewal(renew);
  }

  list(): readonly RemoteConnectionInfo[] {
    return this.#saved.list();
  }

  /** Fails with "unknown-remote-connection", as everything does that names a server. */
  get(id: string): RemoteConnectionInfo {
    return this.#saved.info(id);
  }

  /** Only servers whose engine is reached directly, and now, have more to offer than it. */
  assertDirect(id: string): void {
    const { kind, status } = this.get(id);
    if (kind === 'opencode' && status === 'connected') return;
    throw new VerdalError('remote-direct-server-required');
  }

  /** The listener gets the whole list after every change. */
  subscribe(listener: Listener<readonly RemoteConnectionInfo[]>): () => void {
    return this.#saved.subscribe(listener);
  }

  /** Saves the server, and answers with how the first attempt to connect went. */
  async add(
    input: RemoteConnectionInput,
    nameSource: NameSource = 'custom',
  ): Promise<RemoteConnectionInfo> {
    const server = remoteConnectionInputSchema.parse(input);
    if (server.kind === 'cloud') throw new VerdalError('remote-cloud-existing-login-required');
    return this.#insert(server, nameSource);
  }

  /** A region of the managed cloud, for which the account has got a grant. */
  async addScopedCloud(
    input: RemoteConnectionInput,
    { region, issuer, endpoint, deviceFingerprint }: Omit<CloudGrantContext, 'expiresAt'>,
    expiresAt: number,
  ): Promise<RemoteConnectionInfo> {
    const server = remoteConnectionInputSchema.parse(input);
    if (server.kind !== 'cloud') throw new VerdalError('remote-cloud-scoped-grant-required');
    assertGrantWindow(expiresAt);
    const place = { region, issuer, ...(endpoint !== undefined && { endpoint }) };
    return this.#insert(server, 'automatic', { ...place, deviceFingerprint, expiresAt });
  }

  /** Gives an enrolled server its new password. */
  async replaceEnrolled(
    id: string,
    input: RemoteConnectionInput,
    nameSource?: NameSource,
  ): Promise<RemoteConnectionInfo> {
    this.#connector.assertOpen();
    const server = remoteConnectionInputSchema.parse(input);
    const { address, kind, username } = this.get(id);
    if (server.kind !== 'opencode' || kind !== 'opencode' || server.address !== address) {
      throw new VerdalError('remote-enrollment-identity-mismatch');
    }
    const old = await this.readCredential(id);
    const isUnchanged =
      old.password === server.password &&
      old.caPem === server.caPem &&
      username === server.username;
    if (isUnchanged) return this.get(id);
    const identity = connectionIdentity(server, id);
    const credential = await this.#credentials.seal(credentialOf(server));
    this.#connector.assertOpen();
    this.#connector.disconnect(id);
    const saved = this.#saved.get(id);
    const { router: _, ...metadata } = saved.metadata;
    const keepsName = nameSource !== undefined && saved.nameSource === 'custom';
    this.#saved.replace(
      {
        credential,
        metadata: {
          ...metadata,
          username: server.username,
          name: keepsName ? metadata.name : server.name,
          ...(server.managed && { managed: server.managed }),
        },
        nameSource: keepsName ? 'custom' : (nameSource ?? saved.nameSource),
      },
      identity,
    );
    return this.#connector.connect(id);
  }

  /** Forgets the server here. Added again, it gets its old id back. */
  remove(id: string): void {
    this.get(id);
    this.#routerLink?.forgetConnection(id);
    this.#connector.disconnect(id);
    this.#ownDirectories.delete(id);
    this.#cloud.forgetConnection(id);
    this.#environments.forget(id);
    for (const [key, { connectionId }] of this.#capabilities) {
      if (connectionId === id) this.#capabilities.delete(key);
    }
    this.#access.forget(id);
    this.#saved.remove(id);
  }

  markManaged(id: string, managed: 'tarn-cloud'): void {
    if (!this.#saved.has(id) || this.get(id).managed === managed) return;
    this.#saved.patch(id, { managed });
  }

  updateRouterState(id: string, router: RemoteRouterState): void {
    this.#saved.patch(id, { router: remoteRouterStateSchema.parse(router) });
  }

  /** Whether the server was saved with this certificate as its own. */
  async matchesCertificate(id: string, pem: string): Promise<boolean> {
    try {
      const { caPem = '' } = await this.readCredential(id);
      return certificatesIn(caPem)[0].raw.equals(certificatesIn(pem)[0].raw);
    } catch {
      return false;
    }
  }

  readCredential(id: string): Promise<RemoteCredential> {
    return this.#credentials.read(id);
  }

  /** One attempt; whatever fails shows in the status. */
  connect(id: string): Promise<RemoteConnectionInfo> {
    return this.#connector.connect(id);
  }

  /** Goes on trying to reach the server. */
  retryLater(id: string): void {
    this.#connector.retryLater(id);
  }

  /** The server is wanted at later starts too. */
  connectByUser(id: string): Promise<RemoteConnectionInfo> {
    return this.#connector.connectByUser(id);
  }

  /** It stays off until the user connects it again. */
  disconnectByUser(id: string): void {
    this.#connector.disconnectByUser(id);
  }

  disconnect(id: string): void {
    this.#connector.disconnect(id);
  }

  /** Connects every server that the user hasn't switched off. */
  restore(): Promise<void> {
    return this.#connector.restore();
  }

  /** Somebody signed in: the links may have ended with the last sign-in. */
  async restoreRouters(): Promise<void> {
    const connected = this.list().filter(({ status }) => status === 'connected');
    await Promise.all(connected.map(server => this.#checkRouter(server, true)));
  }

  close(): void {
    this.#connector.close();
    this.#routerLink?.close();
    this.#access.close();
  }

  /** The engine at a directory of the server, or of one of its environments. */
  async clients(
    id: string,
    directory: string,
    environmentId?: string,
    generation?: number,
  ): Promise<RemoteClients> {
    return this.#access.clients({ connectionId: id, environmentId, generation }, directory);
  }

  /** Whether the environment goes on in a newer generation, or was stopped. */
  scopeRetired(connectionId: string, environmentId: string, generation: number): boolean {
    return this.#access.isRetired({ connectionId, environmentId, generation });
  }

  /** One call of a managed server, with the parsed JSON of its answer. */
  management(id: string, suffix: string, init?: RequestInit): Promise<unknown> {
    return this.#management.call(id, suffix, init);
  }

  /** The same for the few paths that other services may ask for. */
  requestControl(id: string, suffix: string, init?: RequestInit): Promise<unknown> {
    return this.#management.requestControl(id, suffix, init);
  }

  /** One operation of a server that is connected directly. */
  directControl(
    id: string,
    directory: string,
    operation: ControlOperation,
    payload?: ControlPayload,
  ): Promise<unknown> {
    return this.#control.call(id, directory, operation, payload);
  }

  async capabilities(id: string, directory: string, force = false): Promise<RemoteCapabilities> {
    const key = JSON.stringify([id, directory]);
    const known = this.#capabilities.get(key);
    if (known && !force && known.until > Date.now()) return known.capabilities;
    const payload = { extensions: true };
    const told = await this.directControl(id, directory, 'capabilities', payload);
    const capabilities = remoteCapabilitiesSchema.parse(told);
    const until = Date.now() + CAPABILITIES_MS;
    if (this.#saved.has(id)) this.#capabilities.set(key, { connectionId: id, capabilities, until });
    return capabilities;
  }

  /** Null for a server that doesn't tell it. */
  async serverInfo(id: string): Promise<RemoteServerInfo | null> {
    if (this.get(id).kind !== 'opencode') return null;
    try {
      return remoteServerInfoSchema.parse(await this.directControl(id, '/', 'maintenance.info'));
    } catch (error) {
      if (NOT_OFFERED.includes(portErrorCode(error) ?? '')) return null;
      throw error;
    }
  }

  /** Where a new task runs on the server. */
  async defaultTarget(id: string): Promise<ExecutionTarget> {
    const place = { kind: 'remote', connectionId: id } as const;
    if (this.get(id).kind === 'opencode') {
      return { ...place, directory: DIRECT_PROJECTS_DIRECTORY };
    }
    const [project] = await this.projects(id);
    if (!project) throw new VerdalError('remote-published-project-required');
    return { ...place, directory: MANAGED_WORKSPACE_DIRECTORY, projectId: project.id };
  }

  async projects(id: string): Promise<readonly RemoteProjectEntry[]> {
    const { kind, name } = this.#connected(id);
    if (kind !== 'opencode') return this.#environments.projects(id);
    this.#assertLinked(id);
    if (!this.#projectFiles) throw new VerdalError('remote-project-files-unavailable');
    const found = await this.#projectFiles.list(id);
    const projects = found
      .filter(location => location.kind === 'workspace')
      .map(({ projectId, directory, name }) => ({ id: projectId, directory, name }));
    if (this.#saved.has(id)) {
      this.#ownDirectories.set(id, new Set(projects.map(({ directory }) => directory)));
    }
    return [...projects, { id: 'global', directory: DIRECT_PROJECTS_DIRECTORY, name }];
  }

  /** Whether the server listed a project there. */
  ownsDirectory(id: string, directory: string): boolean {
    return this.#ownDirectories.get(id)?.has(directory) ?? false;
  }

  async models(id: string, directory: string): Promise<readonly RemoteModelEntry[]> {
    if (this.#connected(id).kind !== 'opencode') {
      return modelsSchema.parse(await this.management(id, '/v1/models'));
    }
    this.#assertLinked(id);
    const link = this.#link();
    const before = link.models(id);
    await link.verifyRuntime(id, directory);
    const models = link.models(id);
    this.#assertLinked(id);
    if (models.length === 0 || (before.length > 0 && !equal(before, models))) {
      throw new VerdalError('remote-router-link-required');
    }
    return models.map(info => ({
      providerId: 'tarn',
      modelId: info.id,
      name: info.name,
      info,
    }));
  }

  environments(id: string): Promise<readonly RemoteEnvironment[]> {
    return this.#environments.list(id);
  }

  environment(id: string, environmentId: string): Promise<RemoteEnvironment> {
    return this.#environments.read(id, environmentId);
  }

  stopEnvironment(
    id: string,
    environmentId: string,
    generation: number,
  ): Promise<RemoteEnvironment> {
    return this.#environments.stop(id, environmentId, generation);
  }

  /** A repeated request id never makes a second environment. */
  allocate(
    id: string,
    projectId: string,
    requestId: string,
    sourceEnvironmentId?: string,
    cloudOptions?: CloudOptions,
    clonePurpose: 'resume' | 'fork' = 'resume',
  ): Promise<RemoteEnvironment> {
    const request = { projectId, sourceEnvironmentId, cloudOptions, clonePurpose };
    return this.#environments.allocate(id, requestId, request);
  }

  /** The environment is bound to its chat: the request won't be repeated. */
  completeAllocation(id: string, requestId: string): void {
    this.#environments.completeAllocation(id, requestId);
  }

  /** What came of the request has ended before a chat was bound to it: another may take its place. */
  abandonAllocation(id: string, requestId: string): void {
    this.#environments.completeAllocation(id, requestId);
    this.#cloud.releaseTask(requestId);
  }

  /** Takes folders of this computer to a managed server. */
  transferRemote(id: string): TransferRemote {
    return this.#transfers.to(id);
  }

  /** What a task has made of its folder in an environment. */
  resultSource(id: string, environmentId: string): Promise<ResultSource> {
    return this.#transfers.resultOf(id, environmentId);
  }

  /** The price of a new task, or of going on in an environment. */
  async quoteCloud(
    id: string,
    projectId: string,
    taskMicros: number,
    dailyMicros?: number,
    preparedImageId?: string,
    environmentId?: string,
    taskScopeId?: string,
  ): Promise<CloudQuote> {
    const taskScope =
      environmentId === undefined
        ? taskScopeId
        : await this.#taskScopeOf(id, projectId, environmentId);
    return this.#cloud.quote({
      connectionId: id,
      projectId,
      taskMicros,
      dailyMicros,
      preparedImageId,
      taskScopeId: taskScope,
    });
  }

  approveCloudQuote(ref: string): void {
    this.#cloud.approve(ref);
  }

  async cloudImages(id: string): Promise<readonly CloudImage[]> {
    return this.#cloud.images(id);
  }

  async routerState(id: string): Promise<RemoteRouterState> {
    return this.#link().routerState(id);
  }

  async linkRouter(id: string): Promise<RemoteRouterState> {
    return this.#link().linkRouter(id);
  }

  async unlinkRouter(id: string): Promise<RemoteRouterState> {
    return this.#link().unlinkRouter(id);
  }

  async refreshRouter(id: string): Promise<RemoteRouterState> {
    return this.#link().refreshRouter(id);
  }

  async cancelLinkRouter(id: string): Promise<RemoteRouterState> {
    return this.#link().cancelLinkRouter(id);
  }

  async #insert(
    server: RemoteConnectionInput,
    nameSource: NameSource,
    cloud?: CloudGrantContext,
  ): Promise<RemoteConnectionInfo> {
    this.#connector.assertOpen();
    await this.#credentials.assertAvailable();
    if (this.#saved.isFull()) throw new VerdalError('remote-connection-limit');
    // Its id is settled only when it is saved.
    const identity = connectionIdentity(server, '');
    const credential = await this.#credentials.seal({
      ...credentialOf(server),
      ...(cloud && { cloud }),
    });
    this.#connector.assertOpen();
    const { name, address, username, kind, managed } = server;
    const metadata = {
      name,
      address,
      username,
      kind,
      status: 'disconnected',
      version: null,
      isolation: 'unverified',
      error: null,
      ...(cloud && { cloudRegion: cloud.region }),
      ...(managed && { managed }),
    } as const;
    return this.#connector.connect(this.#saved.add({ metadata, credential, nameSource }, identity));
  }

  #connected(id: string): RemoteConnectionInfo {
    const server = this.get(id);
    if (server.status === 'connected') return server;
    throw new VerdalError('remote-server-disconnected');
  }

  #assertLinked(id: string): void {
    if (this.get(id).router?.status === 'linked') return;
    throw new VerdalError('remote-router-link-required');
  }

  #link(): RouterLink {
    if (this.#routerLink) return this.#routerLink;
    throw new VerdalError('remote-router-link-unavailable');
  }

  async #taskScopeOf(id: string, projectId: string, environmentId: string): Promise<string> {
    const { projectId: own, taskScopeId } = await this.environment(id, environmentId);
    if (own !== projectId || taskScopeId === undefined) {
      throw new VerdalError('remote-cloud-task-scope-mismatch');
    }
    this.#cloud.registerTask(id, projectId, taskScopeId);
    return taskScopeId;
  }

  /** Its outcome shows in the state of the link. */
  async #checkRouter({ id, kind, router }: RemoteConnectionInfo, repair = false): Promise<void> {
    const link = this.#routerLink;
    if (!link || kind !== 'opencode' || !router || router.status === 'unlinked') return;
    try {
      await link.restoreRouter(id);
    } catch (error) {
      if (repair && REFRESHABLE.includes(messageOf(error)))
        await link.refreshRouter(id).catch(() => {});
    }
  }

  /** Servers of earlier versions: removed and added again, they should get their id back too. */
  async #identifySaved(): Promise<void> {
    for (const { metadata } of this.#saved.unidentified()) {
      const { id } = metadata;
      try {
        const { caPem } = await this.readCredential(id);
        const identity = connectionIdentity({ ...metadata, ...(caPem && { caPem }) }, id);
        if (identity && this.#saved.has(id)) this.#saved.identify(identity);
      } catch (error) {
        log(`server "${metadata.name}" is not remembered: ${messageOf(error)}`);
      }
    }
  }
}

function credentialOf({ password, caPem }: RemoteConnectionInput): RemoteCredential {
  return { password, ...(caPem !== undefined && { caPem }) };
}
