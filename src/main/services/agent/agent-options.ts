/** What the agents of this computer need of the rest of the application. */

import type { FreeQuota, RouterModel } from '../../../domain/account/router-records.ts';
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type {
  AgentProfile,
  ConnectorEntry,
  LanguageServerConsent,
} from '../../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import type { DocumentKit, ToolkitState } from '../documents/document-kit.ts';
import type { ServiceEmitter } from '../log/service-emitter.ts';
import type { BridgeEndpoint, EgressEndpoint, RelayEndpoint } from '../sandbox/host-endpoints.ts';
import type { SandboxManager } from '../sandbox/sandbox-manager.ts';
import type { Snapshots } from '../snapshots/snapshots.ts';
import type { Store } from '../store/store.ts';

export interface AgentOptions {
  readonly store: Store;
  readonly sandbox: Pick<SandboxManager, 'ensure' | 'assertAvailable'>;
  /** Holds the work folder of every chat. */
  readonly workRoot: string;
  readonly log: (text: string) => void;
  /** Without them no file is ever put back. */
  readonly snapshots?: Snapshots;
  /** For who has to hear of everything, also of what the agents tell while they are made. */
  readonly events?: ServiceEmitter<AgentEvent>;

  readonly models: () => readonly RouterModel[];
  readonly freeQuota: () => FreeQuota | null;
  /** Empty when nobody is signed in. */
  readonly routerKey: () => string;
  readonly agents: () => readonly AgentProfile[];
  readonly connectors: () => readonly ConnectorEntry[];
  readonly languageConsent: () => LanguageServerConsent;

  readonly ensureServices: (settings: TaskSettings) => Promise<void>;
  readonly relay: () => RelayEndpoint | null;
  readonly egress: () => EgressEndpoint | null;
  readonly hostBridge: () => BridgeEndpoint | null;
  /** The engine's program; null when there is none that we trust. */
  readonly hostBinary: () => Promise<string | null>;
  readonly sameSigner: (executable: string) => Promise<boolean>;

  /** Whether there is a shell here that can show an agent pages. */
  readonly hasBrowser: boolean;
  readonly documents?: DocumentsKit;
  readonly memory?: AgentMemory;
  readonly skills?: AgentSkills;
  readonly connectorGrants?: ConnectorGrants;
  /** Whether there is a recorded call to ask about. */
  readonly calls?: () => Promise<boolean>;
  /** The agents can plan tasks. */
  readonly schedules?: boolean;

  /** The environment is going: what else ran in it has to go too. */
  readonly onTeardown?: () => void;
  /** A model has answered. */
  readonly afterGeneration: () => void;
  readonly traceEvents: boolean;
  /** Where the user's own engine keeps its history; the user's home when absent. */
  readonly engineHostHome?: string;
}

/** A file of a skill: the first folder of its path is the skill's own. */
export interface SkillFile {
  readonly path: string;
  readonly data: Uint8Array;
}

export interface AgentSkills {
  /** Grows with every change of the user's skills. */
  revision(): number;
  files(
    names?: readonly string[],
    versions?: Readonly<Record<string, string>>,
  ): Promise<readonly SkillFile[]>;
}

/** The notes that agents keep: null is the scope of all tasks, a folder that of its project. */
export interface AgentMemory {
  directory(project: string | null): string;
  prepare(project: string | null): Promise<unknown>;
  index(project: string | null): Promise<string>;
  /** What the user wants every agent to know. */
  instructions(): Promise<string>;
}

export interface ConnectorGrants {
  issue(connectorId: string): string;
  revokeAll(): void;
  /** Grows with every change of the connectors. */
  revision(): number;
}

/** The programs with which agents work on office documents. */
export interface DocumentsKit {
  readonly binDir: string;
  current(): DocumentKit | null;
  status(): ToolkitState;
  subscribe(listener: (state: ToolkitState) => void): () => void;
  prepareRoot(): Promise<void>;
  ensure(): Promise<DocumentKit>;
  skillFiles(): Promise<readonly SkillFile[]>;
}
