/** The tool servers that a running engine has in each of its folders; they change one by one. */
import { z } from 'zod';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import type { EngineMcpEntry } from '../../opencode/config/engine-config.ts';
import { toolServersWithoutSecrets } from '../../opencode/runtime/engine-secrets.ts';
import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment, ToolServers } from './running-environment.ts';
import { DOCUMENTS_SERVER } from './task-tool-servers.ts';

/** A task does not wait longer for a documents server, without which it can work. */
const DOCUMENTS_TIMEOUT_MS = 7000;
/** The engine's own folder, for calls that name none. */
export const DEFAULT_DIRECTORY = '';

const missingServer = z.object({ _tag: z.literal('McpServerNotFoundError') });

export class EngineToolServers {
  readonly #context: AgentContext;
  readonly #env: RunningEnvironment;
  readonly #changes = new SerialQueue();
  /** Documents servers that the engine may or may not have taken, by folder. */
  readonly #uncertain = new Map<string, EngineMcpEntry>();

  constructor(context: AgentContext, env: RunningEnvironment) {
    this.#context = context;
    this.#env = env;
  }

  /** A folder begins with the servers of the engine's start. */
  of(directory: string): ToolServers {
    const { mcp, mcpByDirectory } = this.#env;
    const known = mcpByDirectory.get(directory) ?? new Map(Object.entries(mcp));
    mcpByDirectory.set(directory, known);
    return known;
  }

  /** Changes of the same server wait for each other. */
  inTurn(name: string, change: () => Promise<void>): Promise<void> {
    return this.#changes.run(name, change);
  }

  async add(directory: string, name: string, config: EngineMcpEntry): Promise<void> {
    const servers = this.of(directory);
    if (isSame(servers.get(name), config)) return;
    this.#context.assertCurrent(this.#env);
    const status = await this.#register(directory, name, config, this.#env.eventsAbort.signal);
    if (status !== 'connected') {
      this.#context.options.log(`agent: live MCP ${name}: ${status ?? 'request failed'}`);
      // The earlier one may be gone or not: with neither, the next change begins from what is sure.
      await this.#context.quiet(`agent: live MCP ${name}`, this.remove(directory, name));
      throw new Error(`agent-tool-connect-failed: ${name}`);
    }
    servers.set(name, config);
  }

  /** Never fails for want of the server: it is tried again with the next change. */
  async addDocuments(directory: string, config: EngineMcpEntry): Promise<void> {
    const servers = this.of(directory);
    if (servers.has(DOCUMENTS_SERVER)) return this.add(directory, DOCUMENTS_SERVER, config);
    if (this.#uncertain.has(directory)) return;
    this.#context.assertCurrent(this.#env);
    const status = await this.#register(directory, DOCUMENTS_SERVER, config, this.#limit());
    this.#context.assertCurrent(this.#env);
    if (status === 'connected') {
      servers.set(DOCUMENTS_SERVER, config);
    } else if (status === 'failed') {
      this.#context.options.log('documents: host server unavailable, will retry');
    } else {
      this.#uncertain.set(directory, config);
      this.#context.options.log('documents: host server registration was not confirmed');
    }
  }

  /**
   * Finds out what became of a registration without an answer, once the folder is to have another
   * documents server or none. False when the engine doesn't tell.
   */
  async settleDocuments(directory: string, desired: EngineMcpEntry | undefined): Promise<boolean> {
    const uncertain = this.#uncertain.get(directory);
    if (!uncertain || isSame(uncertain, desired)) return true;
    this.#context.assertCurrent(this.#env);
    const present = await this.#statusOf(directory);
    if (!present) return false;
    this.#uncertain.delete(directory);
    if (present[DOCUMENTS_SERVER]?.status === 'connected') {
      this.of(directory).set(DOCUMENTS_SERVER, uncertain);
    }
    return true;
  }

  async remove(directory: string, name: string): Promise<void> {
    this.#context.assertCurrent(this.#env);
    const { error } = await this.#env.runtime.client.mcp.disconnect(
      { name, ...placeOf(directory) },
      { signal: this.#env.eventsAbort.signal },
    );
    if (error && !missingServer.safeParse(error).success) {
      throw new Error(`agent-tool-disconnect-failed: ${name}`);
    }
    this.of(directory).delete(name);
  }

  #limit(): AbortSignal {
    const limit = AbortSignal.timeout(DOCUMENTS_TIMEOUT_MS);
    return AbortSignal.any([this.#env.eventsAbort.signal, limit]);
  }

  async #statusOf(directory: string) {
    const { mcp } = this.#env.runtime.client;
    try {
      return (await mcp.status(placeOf(directory), { signal: this.#limit() })).data;
    } catch {
      return undefined;
    }
  }

  /** What the engine says of the server; null without an answer. */
  async #register(
    directory: string,
    name: string,
    config: EngineMcpEntry,
    signal: AbortSignal,
  ): Promise<string | null> {
    const [guarded = config] = Object.values(toolServersWithoutSecrets({ [name]: config }));
    try {
      const { data } = await this.#env.runtime.client.mcp.add(
        { name, config: engineForm(guarded), ...placeOf(directory) },
        { signal },
      );
      return data ? (data[name]?.status ?? 'connected') : null;
    } catch {
      return null;
    }
  }
}

function placeOf(directory: string): { readonly directory?: string } {
  return directory === DEFAULT_DIRECTORY ? {} : { directory };
}

function isSame(one: EngineMcpEntry | undefined, other: EngineMcpEntry | undefined): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}

/** The engine's client wants lists that it could change. */
function engineForm(config: EngineMcpEntry) {
  return config.type === 'local' ? { ...config, command: [...config.command] } : config;
}
