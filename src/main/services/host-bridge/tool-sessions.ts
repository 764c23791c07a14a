/** The sessions in which engines use the tools: each has a tool server of its own. */
import { randomUUID } from 'node:crypto';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { singleFlight } from '../../../shared/single-flight.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { masked } from './bridge-tokens.ts';
import { engineFolder } from './engine-folder.ts';

const MAX_MCP_SESSIONS_PER_TOKEN = 16;

/** An engine that showed its token. */
export interface AdmittedEngine {
  readonly sessionKey: string;
  /** Asked again after every wait: the token may be revoked at any time. */
  readonly authorized: () => boolean;
}

export interface ToolSession {
  readonly engine: AdmittedEngine;
  readonly transport: StreamableHTTPServerTransport;
  readonly server: McpServer;
  readonly folder: () => Promise<string>;
}

export interface ToolSessionsOptions {
  readonly log: (line: string) => void;
  readonly registerTools: (server: McpServer, toolSession: string, engine: AdmittedEngine) => void;
}

export class ToolSessions {
  /** By their ids, oldest first. */
  readonly #sessions = new Map<string, ToolSession>();
  readonly #options: ToolSessionsOptions;

  constructor(options: ToolSessionsOptions) {
    this.#options = options;
  }

  get(id: string): ToolSession | undefined {
    return this.#sessions.get(id);
  }

  /** The session counts with the first request that its transport handles. */
  async open(engine: AdmittedEngine): Promise<ToolSession> {
    const server = new McpServer(
      { name: 'tarn-host-bridge', version: '0.1.0' },
      { capabilities: { tools: {} } },
    );
    const sessionId = randomUUID();
    this.#options.registerTools(server, sessionId, engine);
    const transport = new StreamableHTTPServerTransport({
      sessionIdGenerator: () => sessionId,
      onsessioninitialized: id => this.#add(id, session),
      onsessionclosed: id => this.#options.log(`host-bridge: mcp session ${masked(id)} closed`),
    });
    const folder = singleFlight(() => engineFolder(server));
    const session = { engine, transport, server, folder };
    transport.onclose = () => this.#sessions.delete(transport.sessionId ?? '');
    // Its type says the same as the interface, but not to a compiler as strict as ours.
    await server.connect(transport as Transport);
    return session;
  }

  async close({ transport, server }: ToolSession): Promise<void> {
    try {
      await transport.close();
      await server.close();
    } catch (error) {
      this.#options.log(`host-bridge: mcp session did not close: ${messageOf(error)}`);
    }
  }

  async closeAll(sessions: readonly ToolSession[] = [...this.#sessions.values()]): Promise<void> {
    await Promise.all(sessions.map(session => this.close(session)));
  }

  async closeOf(sessionKey: string): Promise<void> {
    await this.closeAll(this.#of(sessionKey).map(([, session]) => session));
  }

  #add(id: string, session: ToolSession): void {
    const { sessionKey, authorized } = session.engine;
    if (!authorized()) {
      void this.close(session);
      return;
    }
    this.#sessions.set(id, session);
    for (const [oldId, old] of this.#of(sessionKey).slice(0, -MAX_MCP_SESSIONS_PER_TOKEN)) {
      void this.close(old);
      const reason = `limit ${MAX_MCP_SESSIONS_PER_TOKEN} per chat ${sessionKey}`;
      this.#options.log(`host-bridge: mcp session ${masked(oldId)} closed (${reason})`);
    }
    this.#options.log(`host-bridge: mcp session ${masked(id)} opened for chat ${sessionKey}`);
  }

  #of(sessionKey: string): [string, ToolSession][] {
    return [...this.#sessions].filter(([, { engine }]) => engine.sessionKey === sessionKey);
  }
}
