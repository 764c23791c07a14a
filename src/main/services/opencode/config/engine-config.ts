/**
 * The configuration document of the agent engine, and all that it is built from. The engine reads no
 * other: what is not written here has the engine's own default.
 */

import type { RouterModel } from '../../../../domain/account/router-records.ts';
import type { LanguageToolsConfig } from '../../../../domain/language-tools/language-tools.ts';
import type { EnginePermissions } from '../../../../domain/permissions/permission-policy.ts';
import type {
  AgentProfile,
  ConnectorEntry,
} from '../../../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';

/** A tool server that the engine starts as a command. */
export interface LocalMcpSpec {
  readonly id: string;
  readonly command: readonly string[];
  readonly environment?: Readonly<Record<string, string>>;
}

export interface EngineConfigInput {
  /** The router as the engine reaches it. */
  readonly routerOrigin: string;
  readonly models: readonly RouterModel[];
  readonly settings: TaskSettings;
  readonly connectors: readonly ConnectorEntry[];
  /** The engine's names of connectors, kept while an environment lives. */
  readonly connectorIds?: ConnectorNames;
  readonly connectorGateway?: ConnectorGateway | null;
  readonly hostBridge: { readonly url: string; readonly token: string } | null;
  readonly localMcp: readonly LocalMcpSpec[];
  readonly instructionsPath: string | null;
  readonly systemPrompt: string;
  /** The granted folders as the engine sees them. */
  readonly grantedRoots?: readonly string[];
  readonly agents?: readonly AgentProfile[];
  /** The application decides on every use of a tool, by the settings of that moment. */
  readonly liveSettings?: boolean;
  /** The engine's own language servers that it must not start. */
  readonly heldBackServers?: readonly string[];
}

/** From the id of a connector to its name in the engine. */
export type ConnectorNames = Readonly<Record<string, string>>;

interface ConnectorGateway {
  readonly url: string;
  /** By the id of the connector. */
  readonly tokens: Readonly<Record<string, string>>;
}

export interface EngineConfig extends LanguageToolsConfig {
  readonly $schema: string;
  readonly model: string;
  readonly small_model: string;
  readonly autoupdate: false;
  readonly share: 'disabled';
  readonly snapshot: false;
  readonly enabled_providers: readonly string[];
  readonly provider: Readonly<Record<string, EngineProvider>>;
  readonly permission: EnginePermissions;
  readonly agent: Readonly<Record<string, EngineAgent>>;
  readonly mcp: Readonly<Record<string, EngineMcpEntry>>;
  readonly tools: ToolSwitches;
  readonly skills: { readonly paths: readonly string[] };
  readonly experimental: { readonly continue_loop_on_deny: true };
  readonly instructions?: readonly string[];
}

export interface EngineProvider {
  readonly npm: string;
  readonly name: string;
  readonly options: EngineProviderOptions;
  readonly models: EngineModelTable;
}

interface EngineProviderOptions {
  readonly baseURL: string;
  readonly apiKey: string;
  readonly headers: Readonly<Record<string, string>>;
  /** Milliseconds: for the whole answer, until it begins, and between two pieces of it. */
  readonly timeout: number;
  readonly headerTimeout: number;
  readonly chunkTimeout: number;
}

export type EngineModelTable = Readonly<Record<string, EngineModelEntry>>;

export interface EngineModelEntry {
  readonly name: string;
  readonly tool_call: true;
  readonly reasoning: boolean;
  readonly attachment: boolean;
  readonly modalities: { readonly input: readonly string[]; readonly output: readonly string[] };
  readonly limit: { readonly context: number; readonly output: number };
  /** For a million tokens. */
  readonly cost: { readonly input: number; readonly output: number };
  readonly provider?: { readonly npm: string };
  readonly options: ModelOptions;
  /** Chosen by name with each prompt. */
  readonly variants?: Readonly<Record<string, ModelOptions>>;
}

export type ModelOptions = Readonly<Record<string, unknown>>;

export type ToolSwitches = Readonly<Record<string, boolean>>;

/** The engine's own agents keep what is not written. */
export interface EngineAgent {
  readonly mode?: 'primary' | 'subagent' | 'all';
  readonly description?: string;
  readonly prompt?: string;
  readonly model?: string;
  readonly permission?: EnginePermissions;
  readonly tools?: ToolSwitches;
  readonly temperature?: number;
  readonly top_p?: number;
  readonly steps?: number;
  readonly variant?: string;
}

export type EngineMcpEntry = LocalMcpEntry | RemoteMcpEntry;

export interface LocalMcpEntry {
  readonly type: 'local';
  readonly command: readonly string[];
  readonly enabled: true;
  readonly environment?: Readonly<Record<string, string>>;
}

export interface RemoteMcpEntry {
  readonly type: 'remote';
  readonly url: string;
  readonly enabled: true;
  readonly headers?: Readonly<Record<string, string>>;
  readonly oauth?: false;
  /** Milliseconds. */
  readonly timeout: number;
}

const HTTP_URL = /^https?:\/\/\S+$/;

/** The document reaches the engine through its environment: one over this size travels in pieces. */
export const CONFIG_ENV_LIMIT_BYTES = 30_000;
export const CONFIG_DOCUMENT_LIMIT_BYTES = 200_000;

/**
 * Lets an agent go on after a refusal. Otherwise a task would end without a word as soon as one of
 * several simultaneous steps is refused: the engine then refuses the others, too.
 */
export const REFUSAL_CONFIG = { continue_loop_on_deny: true } as const;

/** Where the engine finds the skills of a task: relative to the folder that it works in. */
export const AGENT_SKILLS_DIR = '.agents/skills';

export const SKILLS_CONFIG = { paths: [AGENT_SKILLS_DIR] } as const;

/** Whether the engine can reach a provider or a tool server there. */
export function isHttpUrl(value: unknown): value is string {
  return typeof value === 'string' && HTTP_URL.test(value);
}
