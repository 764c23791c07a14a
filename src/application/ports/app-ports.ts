/** The one object through which a window calls the computer it shows and hears what happens there. */
import type { AuthState } from '../../domain/account/auth-state.ts';
import type { BalanceSnapshot, RouterModel } from '../../domain/account/router-records.ts';
import type { AgentEvent } from '../../domain/agent/agent-events.ts';
import type { AgentTabEvent } from '../../domain/browser/agent-tab.ts';
import type { TranscriptionEvent } from '../../domain/calls/transcription-state.ts';
import type { RemoteControlEvent } from '../../domain/computers/remote-control.ts';
import type { DecisionsSnapshot } from '../../domain/decisions/decisions.ts';
import type { BranchList } from '../../domain/git/repository-changes.ts';
import type { PickedFiles } from '../../domain/ports/contracts/sandbox.ts';
import type { PortClient } from '../../domain/ports/port-contract.ts';
import type { PreviewServer } from '../../domain/preview-servers/preview-server.ts';
import type { SandboxState } from '../../domain/sandbox/sandbox-state.ts';
import type { ScheduledEvent } from '../../domain/schedules/scheduled-tasks.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import type { SettingsDocument } from '../../domain/settings/settings-document.ts';
import type { TerminalEvent } from '../../domain/terminals/terminal-tab.ts';
import type { UpdateState } from '../../domain/updates/update-state.ts';
import type { AttachmentRef } from '../../shared/attachments.ts';
import type { Listener } from '../../shared/emitter.ts';

export interface Stream<Event> {
  /** Gives the function that ends the subscription. */
  subscribe(listener: Listener<Event>): () => void;
}

/** What another function takes the place of, in a family that is passed on otherwise. */
type Without<Family, Members extends keyof Family> = Omit<Family, Members>;

export interface AppPorts {
  readonly auth: AuthPort;
  readonly catalog: CatalogPort;
  readonly balance: BalancePort;
  readonly agent: PortClient<'agent'> & Stream<AgentEvent>;
  readonly sandbox: SandboxPort;
  readonly settings: SettingsPort;
  readonly files: FilesPort;
  readonly workspace: WorkspacePort;
  readonly memory: PortClient<'memory'>;
  readonly updates: UpdatesPort;
  readonly remoteControl: PortClient<'remoteControl'> & Stream<RemoteControlEvent>;
  readonly transcription: PortClient<'transcription'> & Stream<TranscriptionEvent>;
  readonly usage: PortClient<'usage'>;
  readonly folders: PortClient<'folders'>;
  readonly terminals: PortClient<'terminal'> & Stream<TerminalEvent>;
  readonly servers: PortClient<'servers'> & Stream<PreviewServer>;
  /** Links that pages asked to open. */
  readonly browserLinks: Stream<string>;
  readonly agentTabs: PortClient<'agentBrowser'> & Stream<AgentTabEvent>;
  readonly scheduled: PortClient<'scheduled'> & Stream<ScheduledEvent>;
  readonly skills: SkillsPort;
  /** Chats whose notification the user clicked. */
  readonly notify: Stream<string>;
  readonly decisions: PortClient<'decisions'> & Stream<DecisionsSnapshot>;
  readonly onboarding: PortClient<'onboarding'>;
  readonly remote: PortClient<'remote'> & Stream<readonly RemoteConnectionInfo[]>;
}

interface AuthPort
  extends Without<PortClient<'auth'>, 'state' | 'signIn' | 'signOut'>,
    Stream<AuthState> {
  /** The newest that is known. */
  state(): AuthState;
  signIn(routerUrl: string): Promise<void>;
  signOut(): Promise<void>;
}

interface CatalogPort
  extends Without<PortClient<'catalog'>, 'refresh'>,
    Stream<readonly RouterModel[]> {
  refresh(): Promise<void>;
}

interface BalancePort extends Stream<BalanceSnapshot> {
  /** The newest that is known. */
  snapshot(): BalanceSnapshot;
  refresh(): Promise<void>;
}

export interface SandboxPort extends Without<PortClient<'sandbox'>, 'state'>, Stream<SandboxState> {
  /** The newest that is known. */
  state(): SandboxState;
}

export interface SettingsPort extends Without<PortClient<'settings'>, 'load' | 'save'> {
  load(): Promise<SettingsDocument | null>;
  /** With a baseline only what differs from it is changed. */
  save(
    document: SettingsDocument,
    baseline?: SettingsDocument,
    hostSelection?: string,
  ): Promise<void>;
}

export interface FilesPort extends PortClient<'files'> {
  pickFiles(imagesOnly?: boolean): Promise<readonly AttachmentRef[]>;
  /** Only where the computer shown has a dialog that takes several files. */
  readonly pickFilesBatch?: (imagesOnly?: boolean) => Promise<PickedFiles>;
  /** Only where the page shows a file dialog of its own. */
  readonly pickLocalFiles?: PickLocalFiles;
  attachFiles(files: readonly File[]): Promise<readonly AttachmentRef[]>;
  attachText(name: string, text: string, mediaType: string): Promise<readonly AttachmentRef[]>;
}

export type PickLocalFiles = (imagesOnly?: boolean) => Promise<readonly File[]>;

export interface WorkspacePort
  extends PortClient<'files'>,
    Without<PortClient<'git'>, 'createBranch'> {
  /** Without a base the branch starts where the folder is. */
  createBranch(folder: string, name: string, base?: string | null): Promise<BranchList>;
  readonly taskChanges: PortClient<'agent'>['taskChanges'];
  readonly taskDiff: PortClient<'agent'>['taskDiff'];
}

interface SkillsPort extends PortClient<'skills'> {
  importSkills(keys: readonly string[]): Promise<readonly string[]>;
}

export interface UpdatesPort extends Stream<UpdateState> {
  check(): Promise<UpdateCheckOutcome>;
  readonly install: PortClient<'update'>['install'];
  readonly setChannel: PortClient<'update'>['setChannel'];
}

export type UpdateCheckOutcome =
  | { readonly kind: 'available'; readonly version: string }
  | { readonly kind: 'latest' }
  | { readonly kind: 'manual'; readonly version: string; readonly url: string }
  | { readonly kind: 'off' };
