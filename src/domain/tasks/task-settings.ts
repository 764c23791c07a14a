/** What one task may do and with which means: its settings, their limits and their defaults. */
import type { LanguageTools, PermissionRule } from '../../shared/agent-options-schema.ts';
import type { ExecutionTarget } from '../../shared/remote-input-schema.ts';

export type { ExecutionTarget, LanguageTools, PermissionRule };

export const TASK_FOLDERS_MAX = 32;
export const TASK_NETWORK_ALLOWLIST_MAX = 64;
export const SUBAGENTS_MIN_PARALLEL = 1;
export const SUBAGENTS_MAX_PARALLEL = 16;
export const APPROVAL_MODES = ['always', 'auto-read', 'auto'] as const;
export const ISOLATION_LEVELS = ['vm', 'process', 'none'] as const;
export const NETWORK_MODES = ['off', 'router-only', 'allowlist', 'full'] as const;
/** From the least to the most. */
export const REASONING_EFFORTS = ['none', 'minimal', 'low', 'medium', 'high', 'xhigh'] as const;
export const DEFAULT_REASONING_EFFORT = 'medium';
/** Earlier versions stored this model where the choice was automatic. */
export const LEGACY_DEFAULT_MODEL_ID = 'kimi-k3';
/** Stands before the ids of our router's models in the tasks of servers. */
export const REMOTE_TARN_MODEL_PREFIX = 'tarn/';

export type ApprovalMode = (typeof APPROVAL_MODES)[number];
export type Isolation = (typeof ISOLATION_LEVELS)[number];
export type NetworkMode = (typeof NETWORK_MODES)[number];
export type ReasoningEffort = (typeof REASONING_EFFORTS)[number];

export interface TaskFolder {
  readonly path: string;
  readonly mode: 'rw' | 'ro';
}

export interface TaskNetwork {
  readonly mode: NetworkMode;
  readonly allowlist: readonly string[];
}

export interface TaskTools {
  readonly browser: boolean;
  readonly computerUse: boolean;
  readonly documents: boolean;
  /** Preview servers and terminals are on unless they are switched off. */
  readonly servers?: boolean;
  readonly terminal?: boolean;
  readonly connectors: readonly string[];
  readonly skills?: readonly string[];
  /** The version of each skill, as a digest of its content. */
  readonly skillVersions?: Readonly<Record<string, string>>;
}

export interface SubagentPolicy {
  readonly enabled: boolean;
  readonly maxParallel: number;
}

export interface TaskSettings {
  readonly folders: readonly TaskFolder[];
  /** Null: the task belongs to no project. */
  readonly projectId?: string | null;
  readonly projectPath?: string;
  /** This computer when absent. */
  readonly executionTarget?: ExecutionTarget;
  readonly isolation: Isolation;
  readonly network: TaskNetwork;
  readonly tools: TaskTools;
  readonly approvals: ApprovalMode;
  readonly languageTools?: LanguageTools;
  readonly permissionRules?: readonly PermissionRule[];
  /** Empty: the model is chosen automatically. */
  readonly modelId: string;
  readonly reasoningEffort: ReasoningEffort | null;
  readonly agent?: string;
  readonly subagents?: SubagentPolicy;
}

export const DEFAULT_TASK_SETTINGS: TaskSettings = {
  folders: [],
  isolation: 'none',
  network: { mode: 'full', allowlist: [] },
  tools: { browser: true, computerUse: true, documents: true, connectors: [] },
  approvals: 'auto',
  modelId: '',
  reasoningEffort: DEFAULT_REASONING_EFFORT,
};

/** The tools of a server's job that names none. */
export const NO_REMOTE_TOOLS: TaskTools = {
  browser: false,
  computerUse: false,
  documents: false,
  connectors: [],
};

export const DEFAULT_SUBAGENTS: SubagentPolicy = { enabled: true, maxParallel: 4 };

/** The tools that a task can switch off, by the names that cards and services have for them. */
export type TaskTool = 'computer' | 'browser' | 'servers' | 'terminal';

export function executionTargetOf(settings: TaskSettings): ExecutionTarget {
  return settings.executionTarget ?? { kind: 'local' };
}

/** Preview servers and terminals are on unless they are switched off. */
export function isTaskToolEnabled({ tools }: TaskSettings, tool: TaskTool): boolean {
  if (tool === 'computer') return tools.computerUse;
  return tools[tool] !== false;
}
