import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type {
  ConnectorNames,
  EngineConfigInput,
  EngineMcpEntry,
} from '../../opencode/config/engine-config.ts';
import type { EngineRuntime } from '../../opencode/runtime/engine-runtime.ts';
import type { NetworkSetup, SandboxDriver } from '../../sandbox/sandbox-driver.ts';

export type ToolServers = Map<string, EngineMcpEntry>;

/** The one environment in which the chats of this computer work. What can change while it runs does. */
export interface RunningEnvironment {
  /** Equal keys can share an environment. */
  readonly key: string;
  readonly driver: SandboxDriver;
  readonly runtime: EngineRuntime;
  network: NetworkSetup;
  readonly egressToken: string | null;
  readonly relayToken: string;
  /** Those of its start, replaced by every live change. */
  settings: TaskSettings;
  /** What the engine was started with. */
  readonly configInput: EngineConfigInput;
  /** Of the connectors reached through the gateway, by their ids. */
  connectorTokens: Readonly<Record<string, string>>;
  /** A name once given stays. */
  connectorIds: ConnectorNames;
  /** The tool servers of the start. */
  readonly mcp: Readonly<Record<string, EngineMcpEntry>>;
  /** As registered now; "" stands for the engine's own default folder. */
  readonly mcpByDirectory: Map<string, ToolServers>;
  connectorRevision: number;
  /** Ends all that waits for the environment. */
  readonly eventsAbort: AbortController;
  /** The folder of each chat that has worked here, as the engine sees it. */
  readonly dirs: Map<string, string>;
}

/** The chat needs another environment than the one in which somebody works now. */
export class EnvironmentBusyError extends Error {
  override readonly name = 'EnvironmentBusyError';

  constructor() {
    super('another task is running in a different environment');
  }
}
