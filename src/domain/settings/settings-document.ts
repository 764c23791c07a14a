/** The user's configuration of the application, as one document. */
import type { PermissionRule, TaskCommand } from '../../shared/agent-options-schema.ts';
import type { ReasoningEffort, TaskFolder, TaskSettings } from '../tasks/task-settings.ts';

export const DOMAIN_ALLOWLIST_MAX = 128;
export const CONNECTORS_MAX = 128;
export const CONNECTOR_URL_MAX = 2048;
export const LOCAL_CONNECTOR_NAME_MAX = 200;
/** More than these are kept where they are stored, but none can be added. */
export const STORED_PROJECTS_MAX = 64;
/** Projects that live on servers; they come on top of the stored ones. */
export const REMOTE_PROJECT_HOME_LIMIT = 10_000;
export const PROJECT_FOLDERS_MAX = 32;
export const PROJECT_NAME_MAX = 300;
export const CHAT_PROJECTS_MAX = 4096;
export const CUSTOM_AGENTS_MAX = 32;
export const AGENT_NAME_MAX = 60;
export const AGENT_DESCRIPTION_MAX = 300;
export const AGENT_PROMPT_MAX = 20_000;

export interface SandboxLimits {
  readonly cpu: number;
  readonly memoryMb: number;
  readonly diskGb: number;
}

export const DEFAULT_SANDBOX_LIMITS: SandboxLimits = { cpu: 2, memoryMb: 4096, diskGb: 20 };

export const sandboxLimitBounds = {
  cpu: { min: 1, max: 256 },
  memoryMb: { min: 256, max: 1_048_576 },
  diskGb: { min: 1, max: 4096 },
} as const satisfies Record<keyof SandboxLimits, { min: number; max: number }>;

/** Where a project lives on a server. Only the main process knows and writes it. */
export interface RemoteProjectHome {
  readonly connectionId: string;
  readonly projectId: string;
  readonly directory: string;
}

export interface StoredProject {
  /** Absent in projects that are only a folder. */
  readonly id?: string;
  readonly folders?: readonly TaskFolder[];
  readonly path: string;
  readonly name: string;
  readonly mode: 'rw' | 'ro';
  readonly createdAt: number;
  readonly updatedAt: number;
  readonly remote?: RemoteProjectHome;
}

export type ConnectorStatus = 'unknown' | 'connected' | 'auth-required' | 'error';

/** A connector of the catalogue, one that runs here (`hosted`), or one at an address. */
export interface ConnectorEntry {
  readonly id: string;
  readonly catalogId?: string;
  readonly name: string;
  readonly url: string;
  readonly auth: 'none' | 'oauth' | 'api-key';
  readonly hosted?: 'command' | 'http';
  readonly enabled: boolean;
  readonly status: ConnectorStatus;
}

/** An agent that the user made. */
export interface AgentProfile {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly prompt: string;
  /** Null: the model of the chat. */
  readonly modelId: string | null;
  readonly reasoningEffort?: ReasoningEffort | null;
  readonly use: 'primary' | 'subagent' | 'both';
  readonly canEdit: boolean;
  readonly temperature?: number;
  readonly topP?: number;
  readonly maxSteps?: number;
  readonly disabledTools?: readonly string[];
  readonly permissionRules?: readonly PermissionRule[];
}

/** The ids of the language servers that the user let this application download, or did not. */
export interface LanguageServerConsent {
  readonly allowed: readonly string[];
  readonly declined: readonly string[];
}

export interface SettingsDocument {
  readonly theme?: unknown;
  readonly density?: unknown;
  readonly language?: unknown;
  readonly routerUrl?: string;
  readonly defaultTask?: TaskSettings;
  readonly favouriteModels?: readonly string[];
  readonly sandboxLimits?: SandboxLimits;
  readonly domainAllowlist?: readonly string[];
  readonly grantedFolders?: readonly TaskFolder[];
  readonly projects?: readonly StoredProject[];
  /** The project of each chat: its id, or its folder; empty for none. */
  readonly chatProjects?: Readonly<Record<string, string>>;
  readonly recentFolders?: readonly string[];
  readonly connectors?: readonly ConnectorEntry[];
  readonly agents?: readonly AgentProfile[];
  readonly commands?: readonly TaskCommand[];
  /** The agent that decides for a folder, a server's folder, or everywhere. */
  readonly decisionAgents?: Readonly<Record<string, string>>;
  readonly languageServers?: LanguageServerConsent;
  readonly updates?: { readonly auto: boolean };
  readonly notifications?: boolean;
  readonly notificationSound?: boolean;
  readonly sidebarCollapsed?: boolean;
  readonly closeToTray?: boolean;
  readonly launchAtLogin?: boolean;
  readonly hideGitSummary?: boolean;
  readonly errorReports?: boolean;
  readonly workspaceWidth?: number;
  readonly sidebarWidth?: number;
  readonly fileListWidth?: number;
  readonly stepDetails?: 'journal' | 'summary';
  readonly fileOpener?: 'notepad' | 'system';
}

/** None can be missing. */
const SETTINGS: Readonly<Record<keyof SettingsDocument, true>> = {
  theme: true,
  density: true,
  language: true,
  routerUrl: true,
  defaultTask: true,
  favouriteModels: true,
  sandboxLimits: true,
  domainAllowlist: true,
  grantedFolders: true,
  projects: true,
  chatProjects: true,
  recentFolders: true,
  connectors: true,
  agents: true,
  commands: true,
  decisionAgents: true,
  languageServers: true,
  updates: true,
  notifications: true,
  notificationSound: true,
  sidebarCollapsed: true,
  closeToTray: true,
  launchAtLogin: true,
  hideGitSummary: true,
  errorReports: true,
  workspaceWidth: true,
  sidebarWidth: true,
  fileListWidth: true,
  stepDetails: true,
  fileOpener: true,
};
export const APP_SETTINGS_KEYS = Object.keys(SETTINGS) as readonly (keyof SettingsDocument)[];

/** Earlier versions stored longer ones. */
export const APP_LIST_LIMITS = {
  domainAllowlist: DOMAIN_ALLOWLIST_MAX,
  connectors: CONNECTORS_MAX,
  grantedFolders: 128,
  recentFolders: 64,
  favouriteModels: 64,
  agents: CUSTOM_AGENTS_MAX,
} as const satisfies { readonly [Key in keyof SettingsDocument]?: number };

export const APP_MAP_LIMITS = {
  chatProjects: CHAT_PROJECTS_MAX,
  decisionAgents: 200,
} as const satisfies { readonly [Key in keyof SettingsDocument]?: number };

/** The document on which a page based its changes. */
export interface SettingsSaveBaseline extends SettingsDocument {
  /** The page showed the default task's old model as the automatic choice. */
  readonly legacyDefaultModelPlaceholder?: true;
}

/** What the shell follows: the tray, the menus and the error reports. */
export interface Preferences {
  readonly closeToTray: boolean;
  readonly language: 'ru' | 'en';
  readonly errorReports: boolean;
}
