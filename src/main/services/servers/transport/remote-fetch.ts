import { Agent as PlainAgent } from 'node:http';
import { Agent as SecureAgent } from 'node:https';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { CONTROL_PATH, readOnlyControl } from '../control/control-operations.ts';
import type { RemoteTransport } from './remote-transport.ts';
import { exchange, type RemoteRequest } from './send-request.ts';
import { POOLS, type PoolName, poolOf, requestBytesMax } from './transport-limits.ts';

const IDLE_SOCKET_MS = 10_000;
const IDLE_SOCKETS_MAX = 8;
/** The caller has no say in them. */
const OWN_HEADERS = ['host', 'cookie', 'authorization', 'x-tarn-generation'];

export interface RemoteFetchOptions {
  /** Nothing outside of it is asked. */
  readonly baseUrl: string;
  /** The whole header; without it nothing tells who asks. */
  readonly authorization?: string;
  /** Of a managed environment: the server refuses it once there is a newer one. */
  readonly generation?: number | undefined;
  /** Take the place of the certificates that this computer trusts. */
  readonly caPem?: string | undefined;
  readonly signal?: AbortSignal | undefined;
  readonly idleSocketMs?: number;
  readonly loopbackPorts?: LoopbackPorts | undefined;
}

/** While developing: the port of this computer that stands in for the host. */
export type LoopbackPorts = (host: string) => number | undefined;

export function remoteFetch(options: RemoteFetchOptions): RemoteTransport {
  const base = new URL(options.baseUrl);
  const prefix = base.pathname.replace(/\/$/, '');
  const lifetime = new AbortController();
  const signals = [lifetime.signal, ...(options.signal ? [options.signal] : [])];
  const agents = socketPools(base, options);

  const transport = async (input: string | URL | Request, init?: RequestInit) => {
    if (lifetime.signal.aborted) throw new VerdalError('remote-transport-closed');
    const url = URL.parse(input instanceof Request ? input.url : input);
    if (!url || !isWithin(url, base.origin, prefix)) {
      throw new VerdalError('remote-endpoint-scope-mismatch');
    }
    // Contents of files go out as they are: copying them would hold up everything else.
    const bytes = init?.body instanceof Uint8Array ? init.body : undefined;
    const request = new Request(input, bytes ? { ...init, body: null } : init);
    const signal = AbortSignal.any([request.signal, ...signals]);
    signal.throwIfAborted();
    const body = bytes
      ? Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
      : Buffer.from(await request.arrayBuffer());
    signal.throwIfAborted();
    if (body.length > requestBytesMax(url.pathname)) {
      throw new VerdalError('remote-request-too-large');
    }
    const pool = poolOf(url.pathname);
    return exchange({
      url,
      method: request.method,
      headers: headersOf(request, options),
      body,
      pool,
      agent: agents[pool],
      signal,
      heldForSignal: [input, request],
      repeatable: isRepeatable(request.method, url.pathname, body),
      port: options.loopbackPorts?.(url.hostname),
    });
  };
  return Object.assign(transport, {
    close() {
      if (lifetime.signal.aborted) return;
      lifetime.abort(new VerdalError('remote-transport-closed'));
      for (const agent of Object.values(agents)) agent.destroy();
    },
  });
}

function isWithin(url: URL, origin: string, prefix: string): boolean {
  return (
    url.origin === origin &&
    (url.pathname === prefix || url.pathname.startsWith(`${prefix}/`)) &&
    url.username === '' &&
    url.password === ''
  );
}

function socketPools(
  { protocol }: URL,
  { caPem, idleSocketMs = IDLE_SOCKET_MS }: RemoteFetchOptions,
): Readonly<Record<PoolName, PlainAgent | SecureAgent>> {
  const pool = (name: PoolName) => {
    const sockets = {
      keepAlive: true,
      maxSockets: POOLS[name].maxSockets,
      maxFreeSockets: IDLE_SOCKETS_MAX,
      timeout: idleSocketMs,
    };
    if (protocol !== 'https:') return new PlainAgent(sockets);
    return new SecureAgent({ ...sockets, minVersion: 'TLSv1.2', ...(caPem && { ca: caPem }) });
  };
  return { stream: pool('stream'), control: pool('control'), request: pool('request') };
}

function headersOf(
  request: Request,
  { authorization, generation }: RemoteFetchOptions,
): RemoteRequest['headers'] {
  const headers = new Headers(request.headers);
  for (const name of OWN_HEADERS) headers.delete(name);
  if (authorization) headers.set('authorization', authorization);
  if (generation !== undefined) headers.set('x-tarn-generation', String(generation));
  headers.set('accept-encoding', 'identity');
  return Object.fromEntries(headers);
}

/** Whether the server may get it twice: only what changes nothing there. */
function isRepeatable(method: string, path: string, body: Buffer): boolean {
  if (method === 'GET' || method === 'HEAD') return true;
  return path.endsWith(CONTROL_PATH) && readOnlyControl(body);
}
