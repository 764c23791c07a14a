/** The user's servers: the one place that knows them, connects them and gives access to them. */
import type { CloudImage, CloudQuote } from '../../../../domain/servers/cloud-records.ts';
import type {
  RemoteEnvironment,
  RemoteModelEntry,
  RemoteProjectEntry,
} from '../../../../domain/servers/environments.ts';
import type {
  NameSource,
  RemoteConnectionInfo,
  RemoteConnectionInput,
  RemoteRouterState,
} from '../../../../domain/servers/remote-connections.ts';
import type { RemoteCapabilities } from '../../../../domain/servers/server-features.ts';
import type { Listener } from '../../../../shared/emitter.ts';
import type { ExecutionTarget } from '../../../../shared/remote-input-schema.ts';
import type {
  CloudControl,
  CloudOptions,
  ProjectFiles,
  RenewCloudGrant,
  RouterLink,
} from './collaborators.ts';
import type { CloudGrantContext, RemoteCredential } from './credential.ts';
import type { RemoteClients } from './remote-clients.ts';

export interface RemoteConnections {
  list(): readonly RemoteConnectionInfo[];
  /** Fails with "unknown-remote-connection", as everything does that names a server. */
  get(id: string): RemoteConnectionInfo;
  /** The listener gets the whole list after every change. */
  subscribe(listener: Listener<readonly RemoteConnectionInfo[]>): () => void;

  add(input: RemoteConnectionInput, nameSource?: NameSource): Promise<RemoteConnectionInfo>;
  addScopedCloud(
    input: RemoteConnectionInput,
    context: Omit<CloudGrantContext, 'expiresAt'>,
    expiresAt: number,
  ): Promise<RemoteConnectionInfo>;
  /** Gives an enrolled server its new password. */
  replaceEnrolled(
    id: string,
    input: RemoteConnectionInput,
    nameSource?: NameSource,
  ): Promise<RemoteConnectionInfo>;
  remove(id: string): void;
  markManaged(id: string, managed: 'tarn-cloud'): void;
  matchesCertificate(id: string, pem: string): Promise<boolean>;
  updateRouterState(id: string, router: RemoteRouterState): void;
  readCredential(id: string): Promise<RemoteCredential>;

  setRouterLink(link: RouterLink): void;
  setProjectFiles(files: ProjectFiles): void;
  setCloudControl(control: CloudControl): void;
  setCloudRenewal(renew: RenewCloudGrant): void;

  /** One attempt; whatever fails shows in the status. */
  connect(id: string): Promise<RemoteConnectionInfo>;
  connectByUser(id: string): Promise<RemoteConnectionInfo>;
  disconnectByUser(id: string): void;
  disconnect(id: string): void;
  /** Connects every server that the user hasn't switched off. */
  restore(): Promise<void>;
  restoreRouters(): Promise<void>;
  close(): void;

  /** The engine at a directory of the server, or of one of its environments. */
  clients(
    id: string,
    directory: string,
    environmentId?: string,
    generation?: number,
  ): Promise<RemoteClients>;
  /** One call of a managed server, with the parsed JSON of its answer. */
  management(id: string, suffix: string, init?: RequestInit): Promise<unknown>;
  /** The same for the few paths that other services may call. */
  requestControl(id: string, suffix: string, init?: RequestInit): Promise<unknown>;
  /** One operation of a server that is connected directly. */
  directControl(
    id: string,
    directory: string,
    operation: string,
    payload?: Readonly<Record<string, unknown>>,
  ): Promise<unknown>;
  capabilities(id: string, directory: string, force?: boolean): Promise<RemoteCapabilities>;

  defaultTarget(id: string): Promise<ExecutionTarget>;
  projects(id: string): Promise<readonly RemoteProjectEntry[]>;
  ownsDirectory(id: string, directory: string): boolean;
  models(id: string, directory: string): Promise<readonly RemoteModelEntry[]>;
  environments(id: string): Promise<readonly RemoteEnvironment[]>;
  environment(id: string, environmentId: string): Promise<RemoteEnvironment>;
  stopEnvironment(
    id: string,
    environmentId: string,
    generation: number,
  ): Promise<RemoteEnvironment>;
  /** A repeated request id never makes a second environment. */
  allocate(
    id: string,
    projectId: string,
    requestId: string,
    sourceEnvironmentId?: string,
    cloudOptions?: CloudOptions,
    clonePurpose?: 'resume' | 'fork',
  ): Promise<RemoteEnvironment>;
  completeAllocation(id: string, requestId: string): void;

  quoteCloud(
    id: string,
    projectId: string,
    taskMicros: number,
    dailyMicros?: number,
    preparedImageId?: string,
    environmentId?: string,
    taskScopeId?: string,
  ): Promise<CloudQuote>;
  approveCloudQuote(ref: string): void;
  cloudImages(id: string): Promise<readonly CloudImage[]>;

  routerState(id: string): Promise<RemoteRouterState>;
  linkRouter(id: string): Promise<RemoteRouterState>;
  unlinkRouter(id: string): Promise<RemoteRouterState>;
  refreshRouter(id: string): Promise<RemoteRouterState>;
  cancelLinkRouter(id: string): Promise<RemoteRouterState>;
}
