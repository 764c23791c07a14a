/** The connections of guest pages to the world, each on the road that its rules name. */
import { Agent, type ClientRequest, type IncomingMessage, request } from 'node:http';
import { connect, type Socket } from 'node:net';
import type { FailureReason } from '../protocol.ts';

/** Browsers take headers that a strict reader would refuse. */
const LENIENT = { insecureHTTPParser: true, maxHeaderSize: 256 * 1024 };

/** Straight to the server, or by a proxy. */
export type Road = 'direct' | ProxyServer;

interface ProxyServer {
  readonly host: string;
  readonly port: number;
  /** Empty where it asks for none. */
  readonly user: string;
  readonly password: string;
}

/** A connection on which server and client may say anything. */
export async function openTunnel(road: Road, host: string, port: number): Promise<Socket> {
  if (road === 'direct') return openSocket(host, port);
  const asked = request({
    method: 'CONNECT',
    host: road.host,
    port: road.port,
    path: `${host}:${port}`,
    headers: { Host: `${host}:${port}`, ...credentials(road) },
  });
  asked.end();
  return new Promise((resolve, reject) => {
    asked.on('error', reject);
    asked.on('response', ({ statusCode }) => reject(refusal(statusCode)));
    asked.on('connect', ({ statusCode }, socket) => {
      if (statusCode === 200) resolve(socket);
      else {
        socket.destroy();
        reject(refusal(statusCode));
      }
    });
  });
}

/** Asks a server what a client asked for. `agent` keeps the connection for that client. */
export function passRequest(
  road: Road,
  address: URL,
  { method = 'GET' }: IncomingMessage,
  headers: NodeJS.Dict<string | string[]>,
  agent: Agent,
): ClientRequest {
  const path = `${address.pathname}${address.search}`;
  if (road === 'direct') {
    const port = Number(address.port || 80);
    const host = reachable(address.hostname);
    return request({ ...LENIENT, agent, host, port, method, path, headers });
  }
  return request({
    ...LENIENT,
    agent,
    host: road.host,
    port: road.port,
    method,
    path: `${address.origin}${path}`,
    headers: { ...headers, ...credentials(road) },
  });
}

export function newAgent(): Agent {
  return new Agent({ keepAlive: true, maxSockets: 1 });
}

/** What the browser calls a failure to reach a server; nothing where it finds the right word itself. */
export function reasonOf(error: unknown): FailureReason | undefined {
  const { code, syscall } = error as NodeJS.ErrnoException;
  // Without a call of the system, the server has only said nothing.
  if (code === 'ECONNRESET' && syscall === undefined) return undefined;
  return code === undefined ? undefined : REASONS[code];
}

/** A proxy that forbids, or one that has not got through either. */
function refusal(statusCode = 0): Error {
  const code = statusCode === 403 ? 'EACCES' : 'ENOTCONN';
  return Object.assign(new Error(`the proxy answers ${statusCode}`), { code });
}

const REASONS: Readonly<Record<string, FailureReason>> = {
  EACCES: 'AccessDenied',
  ENOTCONN: 'ConnectionFailed',
  ECONNREFUSED: 'ConnectionRefused',
  ECONNRESET: 'ConnectionReset',
  EPIPE: 'ConnectionReset',
  ENOTFOUND: 'NameNotResolved',
  EAI_AGAIN: 'NameNotResolved',
  ETIMEDOUT: 'TimedOut',
  EHOSTUNREACH: 'AddressUnreachable',
  ENETUNREACH: 'AddressUnreachable',
};

function openSocket(host: string, port: number): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const socket = connect({ host: reachable(host), port, noDelay: true });
    socket.once('error', reject);
    socket.once('connect', () => resolve(socket));
  });
}

/** To browsers every name below "localhost" is this computer, whatever the system knows. */
function reachable(host: string): string {
  const name = host.replace(/^\[|\]$/g, '');
  return /\.localhost\.?$/i.test(name) ? 'localhost' : name;
}

function credentials({ user, password }: ProxyServer) {
  if (user === '' && password === '') return {};
  const words = Buffer.from(`${user}:${password}`).toString('base64');
  return { 'Proxy-Authorization': `Basic ${words}` };
}
