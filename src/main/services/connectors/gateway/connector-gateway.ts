/**
 * Answers the requests of engines for connectors. An engine holds no credentials, only a grant for one
 * connector; who may do what is decided here, anew for every call.
 */
import { randomUUID } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Server } from '@modelcontextprotocol/sdk/server/index.js';
import {
  CancelledNotificationSchema,
  isJSONRPCRequest,
  type JSONRPCMessage,
  JSONRPCMessageSchema,
  type JSONRPCRequest,
} from '@modelcontextprotocol/sdk/types.js';
import { bearerToken } from '../../../../shared/node/bearer-token.ts';
import { BodyAccumulator, BodyTooLarge } from '../../../../shared/node/http-bodies.ts';
import { CallerFolders } from './caller-folders.ts';
import { CONNECTORS_PATH } from './connector-grants.ts';
import { type GatewayConnector, gatewayServer } from './gateway-server.ts';
import { RequestTransport } from './request-transport.ts';

const CONNECTION_HEADER = 'mcp-session-id';
const MAX_BODY_BYTES = 1_048_576;

/** The connector as the engine with this token may use it. */
export type ConnectorFor = (id: string, token: string) => GatewayConnector;

export class ConnectorGateway {
  readonly #connectorFor: ConnectorFor;
  readonly #folders = new CallerFolders();
  readonly #requests = new Set<Server>();
  /** What is being answered, by the engine's connection and its number for the request. */
  readonly #answers = new Map<string, ServerResponse>();

  constructor(connectorFor: ConnectorFor) {
    this.#connectorFor = connectorFor;
  }

  /** False when the request is for somebody else. */
  async handle(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    const [path = ''] = (request.url ?? '').split('?', 1);
    if (!path.startsWith(CONNECTORS_PATH)) return false;
    await this.#answer(path.slice(CONNECTORS_PATH.length), request, response);
    return true;
  }

  async close(): Promise<void> {
    await Promise.allSettled([...this.#requests].map(server => server.close()));
  }

  async #answer(id: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const token = bearerToken(request.headers.authorization) ?? '';
    const connector = this.#connectorFor(id, token);
    const refuse = (status: number, headers = {}) => {
      response.writeHead(status, headers).end();
      // A connection closed in the midst of an upload would take the answer with it.
      request.resume();
    };
    if (!connector.isAllowed()) return refuse(401);
    if (request.method !== 'POST') {
      return refuse(request.method === 'GET' ? 405 : 400, { Allow: 'POST' });
    }
    let message: unknown;
    try {
      message = JSON.parse(await textOf(request));
    } catch (error) {
      if (error instanceof BodyTooLarge) return refuse(413);
      if (error instanceof SyntaxError) return refuse(400);
      throw error;
    }
    if (!connector.isAllowed()) return refuse(401);
    const { data } = JSONRPCMessageSchema.safeParse(message);
    if (!data) return refuse(400);
    const connection = request.headersDistinct[CONNECTION_HEADER]?.[0];
    if (isJSONRPCRequest(data)) return this.#serve(connector, connection, data, response);
    this.#folders.take(data);
    this.#cancel(connection, data);
    refuse(202);
  }

  /** The user has stopped the task: the closed answer ends the connector's work for it. */
  #cancel(connection: string | undefined, message: JSONRPCMessage): void {
    const { data } = CancelledNotificationSchema.safeParse(message);
    const answer = data && this.#answers.get(`${connection} ${data.params.requestId}`);
    if (!answer) return;
    if (!answer.headersSent) answer.writeHead(202);
    answer.end();
  }

  /** Every request has a tool server of its own: nothing lasts from one to the next. */
  async #serve(
    connector: GatewayConnector,
    connection: string | undefined,
    message: JSONRPCRequest,
    response: ServerResponse,
  ): Promise<void> {
    const transport = new RequestTransport(response);
    const server = gatewayServer(connector, () =>
      this.#folders.folderOf(connection, question => transport.send(question)),
    );
    // Engines number their requests anew on each connection.
    if (message.method === 'initialize') response.setHeader(CONNECTION_HEADER, randomUUID());
    const number = `${connection} ${message.id}`;
    this.#answers.set(number, response);
    this.#requests.add(server);
    response.once('close', () => {
      this.#answers.delete(number);
      this.#requests.delete(server);
      server.close().catch(() => {});
    });
    await server.connect(transport);
    transport.onmessage?.(message);
  }
}

async function textOf(request: IncomingMessage): Promise<string> {
  const body = new BodyAccumulator(MAX_BODY_BYTES);
  // The connection still has to carry the answer when the body is refused.
  for await (const chunk of request.iterator({ destroyOnReturn: false })) body.push(chunk);
  return body.finish().toString();
}
