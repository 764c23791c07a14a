import type { ExecutionTarget } from '../../../shared/remote-input-schema.ts';
import type { ElementBox, PageElement } from '../../browser/page-elements.ts';
import type {
  RemoteBrowserAction,
  RemoteBrowserView,
} from '../../browser/remote-browser-schema.ts';
import type { ChatRecord } from '../../chats/chat-records.ts';
import type { AccountServer, CloudWorkspace } from '../../servers/account-servers.ts';
import type { CloudImage, CloudQuote, CloudRegion } from '../../servers/cloud-records.ts';
import type { CloudStorageEntry } from '../../servers/cloud-storage.ts';
import type {
  RemoteEnvironment,
  RemoteModelEntry,
  RemoteProjectEntry,
  ServerSessionEntry,
} from '../../servers/environments.ts';
import type {
  RemoteConnectionInfo,
  RemoteConnectionInput,
  RemoteRouterState,
} from '../../servers/remote-connections.ts';
import type { ApplyOutcome, RecoveryEntry, ResultReview } from '../../servers/result-reviews.ts';
import type { RemoteConnectorInput } from '../../servers/server-connector-input.ts';
import type { RemoteConnector } from '../../servers/server-connectors.ts';
import type { RemoteCapabilities, RemoteServerInfo } from '../../servers/server-features.ts';
import type {
  RemoteJobChange,
  RemoteJobDraft,
  RemoteJobRun,
  RemoteJobView,
} from '../../servers/server-jobs.ts';
import type { RemoteSkill } from '../../servers/server-skills.ts';
import type { TransferGrant } from '../../servers/transfer-grants.ts';
import type { ApprovalMode, TaskSettings } from '../../tasks/task-settings.ts';

export interface RemoteContract {
  list(): readonly RemoteConnectionInfo[];
  /** Saves the server, and answers with how the first attempt to connect went. */
  add(server: RemoteConnectionInput): RemoteConnectionInfo;
  /** It is wanted at later starts too, until it is disconnected. */
  connect(connectionId: string): RemoteConnectionInfo;
  disconnect(connectionId: string): void;
  /** Forgets the server here; nothing changes on it. */
  remove(connectionId: string): void;

  routerState(connectionId: string): RemoteRouterState;
  /** Gives the server a key of its own, for which the user is asked in the browser. */
  linkRouter(connectionId: string): RemoteRouterState;
  /** The state is unchanged when the user doesn't want it after all. */
  unlinkRouter(connectionId: string): RemoteRouterState;
  refreshRouter(connectionId: string): RemoteRouterState;
  cancelLinkRouter(connectionId: string): RemoteRouterState;

  accountServers(): readonly AccountServer[];
  importAccountServer(serverId: string): RemoteConnectionInfo;
  /** False when the user doesn't want it after all. */
  removeAccountServer(serverId: string): boolean;
  /** Creates or wakes the account's one cloud workspace. */
  ensureWorkspace(): CloudWorkspace;
  workspace(): CloudWorkspace | null;
  /** False when the user doesn't want it after all. */
  removeWorkspace(workspaceId: string): boolean;

  cloudRegions(): readonly CloudRegion[];
  addCloud(regionId: string): RemoteConnectionInfo;
  cloudImages(connectionId: string): readonly CloudImage[];
  /** Budgets are whole millionths of a rouble. */
  quoteCloud(
    connectionId: string,
    projectId: string,
    taskMicros: number,
    dailyMicros?: number,
    preparedImageId?: string,
    environmentId?: string,
  ): CloudQuote;
  approveCloudQuote(ref: string): void;

  capabilities(connectionId: string, directory: string): RemoteCapabilities;
  /** Null for a server that isn't connected directly. */
  serverInfo(connectionId: string): RemoteServerInfo | null;

  serverConnectors(connectionId: string, directory: string): readonly RemoteConnector[];
  /** Adds the connector, or replaces the one with its id; a service may want a sign-in for it. */
  configureConnector(
    connectionId: string,
    directory: string,
    connector: RemoteConnectorInput,
  ): RemoteConnector;
  /** Gives the server a command of this computer, with the variables of that. */
  publishConnector(connectionId: string, directory: string, connectorId: string): RemoteConnector;
  removeConnector(connectionId: string, directory: string, connectorId: string): void;
  serverSkills(connectionId: string, directory: string): readonly RemoteSkill[];
  /** Copies skills of this computer to the server, which answers with all that it has then. */
  publishSkills(
    connectionId: string,
    directory: string,
    names: readonly string[],
  ): readonly RemoteSkill[];
  setServerSkillEnabled(
    connectionId: string,
    directory: string,
    name: string,
    enabled: boolean,
  ): void;
  removeServerSkill(connectionId: string, directory: string, name: string): void;

  models(connectionId: string, directory: string): readonly RemoteModelEntry[];
  projects(connectionId: string): readonly RemoteProjectEntry[];
  /** Deletes its files on the server. False when the user doesn't want it after all. */
  removeProject(connectionId: string, projectId: string): boolean;
  /** Where a new task runs on the server; a project that has a home there is worked on there. */
  defaultTarget(connectionId: string, projectPathOrId?: string): ExecutionTarget;
  /**
   * The settings with which the task runs on its server. The project's folders are copied there, when
   * the user agrees; the same request copies nothing twice.
   */
  prepareProject(settings: TaskSettings, requestId: string): TaskSettings;
  /** Into a new folder, where the user wants it; false when they don't after all. */
  downloadProject(chatId: string): boolean;
  environments(connectionId: string): readonly RemoteEnvironment[];
  stopEnvironment(
    connectionId: string,
    environmentId: string,
    generation: number,
  ): RemoteEnvironment;

  /** What was begun there, here or elsewhere, the newest first as the server lists it. */
  sessions(
    connectionId: string,
    directory: string,
    environmentId?: string,
  ): readonly ServerSessionEntry[];
  /** The chat that shows the session from now on. */
  attach(settings: TaskSettings, sessionId: string, title?: string): ChatRecord;
  /** The user agrees that what the chat's agent may do on the server is replaced by this. */
  applyPolicy(chatId: string, approvals: ApprovalMode): void;
  /** What a copy of the chat costs; null where it costs nothing. */
  quoteCloudAction(
    chatId: string,
    action: 'fork' | 'duplicate',
    messageId?: string,
  ): CloudQuote | null;

  transfers(): readonly TransferGrant[];
  /** Copies a folder that the user chooses; null when they choose none. */
  prepareTransfer(connectionId: string, projectId: string): TransferGrant | null;
  /** Brings the copy to its server. */
  publishTransfer(grantId: string): TransferGrant;
  revokeTransfer(grantId: string): void;
  /** Fetches what a task has made of the folder, and compares it with what is there by now. */
  stageResult(grantId: string, environmentId: string): ResultReview;
  /** Brings these files into the folder. */
  applyResult(reviewId: string, paths: readonly string[]): ApplyOutcome;
  /** What was applied to folders of this server, and can be taken back. */
  recoveries(connectionId: string): readonly RecoveryEntry[];
  recoverResult(recoveryId: string, paths: readonly string[]): ApplyOutcome;

  /** Without their prompts. */
  jobs(connectionId: string): readonly RemoteJobView[];
  /** With all that an editor needs; only of a server that is connected directly. */
  job(connectionId: string, jobId: string): RemoteJobView;
  jobRuns(connectionId: string): readonly RemoteJobRun[];
  /** The same draft makes one job. The task of this computer that it names never runs here again. */
  createJob(connectionId: string, draft: RemoteJobDraft): RemoteJobView;
  /** Whoever changes a job names the revision that they have seen. */
  updateJob(
    connectionId: string,
    jobId: string,
    revision: number,
    change: RemoteJobChange,
  ): RemoteJobView;
  /** Goes on with a hand-over that broke off. */
  resumeJob(connectionId: string, jobId: string, revision: number): RemoteJobView;
  setJobEnabled(
    connectionId: string,
    jobId: string,
    revision: number,
    enabled: boolean,
  ): RemoteJobView;
  removeJob(connectionId: string, jobId: string, revision: number): void;
  runJob(connectionId: string, jobId: string, revision: number): void;

  cloudStorage(connectionId: string): readonly CloudStorageEntry[];
  tombstoneCloudStorage(connectionId: string, objectId: string): void;
  /** Into a stopped environment; the same request does it once. */
  restoreCloudStorage(
    connectionId: string,
    objectId: string,
    environmentId: string,
    requestId: string,
  ): void;
  /** Where the user wants it; nothing happens when they don't after all. */
  downloadCloudStorage(connectionId: string, objectId: string): void;

  /** The browser of the chat's agent, which may be on a server or on another computer. */
  browserView(chatId: string): RemoteBrowserView;
  browserAction(chatId: string, action: RemoteBrowserAction): RemoteBrowserView;
  /** At a point of the view; null where nothing can be picked. */
  browserElement(chatId: string, x: number, y: number): PageElement | null;
  browserElementBox(chatId: string, x: number, y: number): ElementBox | null;
  /** False when the user doesn't want it after all. */
  removeBrowserProfile(chatId: string): boolean;
}
