/** Answers the requests of engines, once they have shown their token. */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { type AddressInfo, isIPv6 } from 'node:net';
import { isInitializeRequest } from '@modelcontextprotocol/sdk/types.js';
import { bearerToken } from '../../../shared/node/bearer-token.ts';
import { BodyAccumulator, BodyTooLarge } from '../../../shared/node/http-bodies.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { AllowedCommands } from './allowed-commands.ts';
import { answerRefusal, BridgeRefusal } from './bridge-refusal.ts';
import { BridgeTokens, masked } from './bridge-tokens.ts';
import { Desktop } from './computer-use/desktop.ts';
import type { HostBridgeHandle, HostBridgeOptions } from './host-bridge.ts';
import { type AdmittedEngine, type ToolSession, ToolSessions } from './tool-sessions.ts';

const PATH = '/mcp';
const COMMANDS_PATH = '/commands';
const MAX_BODY_BYTES = 1_048_576;

const UNAUTHORIZED = new BridgeRefusal(401, -32001, 'Unauthorized');
const INTERNAL_ERROR = new BridgeRefusal(500, -32603, 'Internal error');

class HostBridge implements HostBridgeHandle {
  readonly url: string;
  readonly #server: Server;
  readonly #options: HostBridgeOptions;
  readonly #log: (line: string) => void;
  readonly #tokens = new BridgeTokens();
  readonly #sessions: ToolSessions;
  readonly #desktop: Desktop | undefined;
  readonly #commands = new AllowedCommands();
  #closed: Promise<void> | null = null;

  static async listen(options: HostBridgeOptions): Promise<HostBridge> {
    // An engine may use a connection again at the very moment at which an idle one would be closed.
    const server = createServer({ keepAliveTimeout: 0 });
    server.listen(options.port ?? 0, options.host ?? '127.0.0.1');
    await once(server, 'listening');
    return new HostBridge(server, options);
  }

  private constructor(server: Server, options: HostBridgeOptions) {
    const { address, port } = server.address() as AddressInfo;
    this.url = `http://${isIPv6(address) ? `[${address}]` : address}:${port}${PATH}`;
    this.#server = server;
    this.#options = options;
    const { log = () => {}, registerTools, desktop } = options;
    this.#log = log;
    this.#desktop = desktop && new Desktop(desktop, log);
    this.#sessions = new ToolSessions({
      log,
      registerTools: (mcp, toolSession, engine) => {
        this.#desktop?.register(mcp, toolSession, engine);
        registerTools?.(mcp, toolSession);
      },
    });
    server.on('request', (request, response) => void this.#receive(request, response));
    server.on('error', error => log(`host-bridge: server failed: ${messageOf(error)}`));
    log(`host-bridge: listening on ${this.url}`);
  }

  issueSessionToken(sessionKey: string): string {
    if (this.#closed) throw new Error('host-bridge-closed');
    const issued = this.#tokens.get(sessionKey);
    if (issued !== undefined) return issued;
    const token = this.#tokens.issue(sessionKey);
    this.#log(`host-bridge: issued token ${masked(token)} for chat ${sessionKey}`);
    return token;
  }

  revokeSessionToken(sessionKey: string): void {
    const token = this.#tokens.get(sessionKey);
    if (token === undefined) return;
    this.#tokens.revoke(sessionKey);
    void this.#sessions.closeOf(sessionKey);
    this.#log(`host-bridge: revoked token ${masked(token)} for chat ${sessionKey}`);
  }

  allowCommand(line: string): void {
    this.#commands.add(line);
  }

  async folderOf(toolSession: string): Promise<string> {
    const session = this.#sessions.get(toolSession);
    if (!session) throw new Error('host-bridge-session-closed');
    return session.folder();
  }

  desktopHolder(): string | null {
    return this.#desktop?.lock.holder ?? null;
  }

  stopDesktop(): string | null {
    return this.#desktop?.lock.stop() ?? null;
  }

  close(): Promise<void> {
    this.#closed ??= this.#end();
    return this.#closed;
  }

  async #end(): Promise<void> {
    this.#desktop?.close();
    this.#tokens.revokeAll();
    await this.#sessions.closeAll();
    const closed = once(this.#server, 'close');
    this.#server.close();
    this.#server.closeAllConnections();
    await closed;
    this.#log('host-bridge: closed');
  }

  async #receive(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      if (await this.#options.connectorRequest?.(request, response)) return;
      await this.#serve(request, response);
    } catch (error) {
      this.#fail(request, response, error);
    }
  }

  #fail(request: IncomingMessage, response: ServerResponse, error: unknown): void {
    const refusal = error instanceof BridgeRefusal ? error : INTERNAL_ERROR;
    if (refusal !== error) this.#log(`host-bridge: request failed: ${messageOf(error)}`);
    if (response.headersSent) response.end();
    else answerRefusal(response, refusal);
    // A connection closed in the midst of an upload would take the answer with it.
    request.resume();
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (this.#closed) throw new BridgeRefusal(503, -32000, 'Bridge closed');
    const { method, url = '' } = request;
    const [path] = url.split('?', 1);
    if (path !== PATH && path !== COMMANDS_PATH) throw new BridgeRefusal(404, -32601, 'Not found');
    const engine = this.#admit(request);
    if (path === COMMANDS_PATH) {
      const line = await receiveText(request);
      const isAllowed =
        this.#commands.has(line) || this.#options.allowsUnaskedLine?.(line) === true;
      response.writeHead(isAllowed ? 204 : 403).end();
      return;
    }
    const id = request.headersDistinct['mcp-session-id']?.[0];
    const known = id ? this.#sessions.get(id) : undefined;
    if (known && known.engine.sessionKey !== engine.sessionKey) {
      throw new BridgeRefusal(403, -32003, 'Forbidden');
    }
    switch (method) {
      case 'POST': {
        const message = await receiveJson(request);
        if (!engine.authorized()) throw UNAUTHORIZED;
        const session = known ?? (await this.#open(engine, id, message));
        await session.transport.handleRequest(request, response, message);
        return;
      }
      case 'GET':
      case 'DELETE':
        if (!known) throw noSession(id);
        await known.transport.handleRequest(request, response);
        return;
      default:
        throw new BridgeRefusal(405, -32000, 'Method not allowed', { Allow: 'GET, POST, DELETE' });
    }
  }

  #admit({ method, headers }: IncomingMessage): AdmittedEngine {
    const token = bearerToken(headers.authorization);
    const sessionKey = token === undefined ? null : this.#tokens.sessionKeyOf(token);
    if (sessionKey === null) {
      this.#log(`host-bridge: 401 ${method} ${PATH} token=${masked(token)}`);
      throw new BridgeRefusal(401, -32001, 'Unauthorized', {
        'WWW-Authenticate': 'Bearer realm="tarn-host-bridge"',
      });
    }
    return { sessionKey, authorized: () => this.#tokens.get(sessionKey) === token };
  }

  async #open(
    engine: AdmittedEngine,
    id: string | undefined,
    message: unknown,
  ): Promise<ToolSession> {
    if (id || !isInitializeRequest(message)) throw noSession(id);
    const session = await this.#sessions.open(engine);
    if (engine.authorized()) return session;
    await this.#sessions.close(session);
    throw UNAUTHORIZED;
  }
}

function noSession(id: string | undefined): BridgeRefusal {
  return id
    ? new BridgeRefusal(404, -32000, 'Session not found')
    : new BridgeRefusal(400, -32000, 'Bad request: missing session');
}

async function receiveJson(request: IncomingMessage): Promise<unknown> {
  const text = await receiveText(request);
  try {
    return JSON.parse(text);
  } catch {
    throw new BridgeRefusal(400, -32700, 'Parse error');
  }
}

async function receiveText(request: IncomingMessage): Promise<string> {
  const body = new BodyAccumulator(MAX_BODY_BYTES);
  try {
    // The connection still has to carry the answer when the body is refused.
    for await (const chunk of request.iterator({ destroyOnReturn: false })) body.push(chunk);
    return body.finish().toString();
  } catch (error) {
    if (!(error instanceof BodyTooLarge)) throw new BridgeRefusal(400, -32700, 'Parse error');
    const message = `Request body exceeds the ${MAX_BODY_BYTES}-byte limit`;
    throw new BridgeRefusal(413, -32600, message);
  }
}

export function startHostBridge(options: HostBridgeOptions = {}): Promise<HostBridgeHandle> {
  return HostBridge.listen(options);
}
