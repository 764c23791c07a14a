/** What an engine is started with, and the running engine through which every later call goes. */
import type { OpencodeClient } from '@opencode-ai/sdk/v2/client';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { EngineConfig } from '../config/engine-config.ts';

/** Where a shell learns whether leave was given for its line: the bridge, as the engine reaches it. */
export interface CommandGate {
  readonly url: string;
  /** Secret. */
  readonly token: string;
}

export interface EngineStartSpec {
  readonly driver: SandboxDriver;
  /** The engine's program as the driver runs it. */
  readonly binary: string;
  readonly config: EngineConfig;
  /** Secret: what the engine shows to the router relay. */
  readonly routerKey: string;
  readonly cwd: string;
  readonly env: Readonly<Record<string, string>>;
  /** Without it the engine runs what it finds no command in, unasked. */
  readonly commandGate?: CommandGate | null;
  /** Whether the engine may fetch language servers that are missing. */
  readonly lspDownload: boolean;
  readonly listenHost: '127.0.0.1' | '0.0.0.0';
  readonly readyTimeoutMs?: number | undefined;
  /** Whether an executable carries the application's own code signature. */
  readonly sameSigner?: ((executable: string) => Promise<boolean>) | undefined;
  readonly signal?: AbortSignal | undefined;
  /** An engine that failed to start couldn't be stopped either; `stop` tries again. */
  readonly onCleanupFailure?: ((stop: () => Promise<void>, error: unknown) => void) | undefined;
}

export interface EngineRuntime {
  readonly baseUrl: string;
  /** The header of that name for every request. */
  readonly authorization: string;
  readonly client: OpencodeClient;
  /** Null when a signal ended the engine. */
  readonly exited: Promise<number | null>;
  /** Ends the engine with everything that it has started. */
  stop(): Promise<void>;
  /** The engine's last lines, masked. */
  log(): readonly string[];
}
