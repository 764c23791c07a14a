import { connect, type Socket } from 'node:net';
import type { ProxySockets } from './proxy-sockets.ts';

export interface UpstreamAddresses {
  /** Tried one after another. No name may stand here: it would be looked up anew, unchecked. */
  readonly addresses: readonly string[];
  readonly port: number;
  /** Of each attempt. */
  readonly timeoutMs: number;
  readonly sockets: ProxySockets;
  /** The client is gone. */
  readonly closed: AbortSignal;
  /** Asked before each attempt. */
  readonly mayConnect: () => boolean;
}

export async function connectUpstream(upstream: UpstreamAddresses): Promise<Socket> {
  let failure: unknown = new Error('no upstream address');
  for (const address of upstream.addresses) {
    if (!upstream.mayConnect()) throw new Error('upstream connection cancelled');
    try {
      return await attempt(address, upstream);
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

async function attempt(host: string, upstream: UpstreamAddresses): Promise<Socket> {
  const { port, timeoutMs, sockets, closed } = upstream;
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  // Half open, a connection still takes what the other side has to say.
  const socket = connect({ host, port, allowHalfOpen: true, noDelay: true });
  sockets.track(socket);
  const giveUp = () => socket.destroy();
  const close = () => reject(new Error('upstream closed before connecting'));
  const timer = setTimeout(() => {
    socket.destroy(new Error(`connect timeout after ${timeoutMs} ms`));
  }, timeoutMs).unref();
  closed.addEventListener('abort', giveUp);
  socket.once('connect', resolve).once('error', reject).once('close', close);
  try {
    await promise;
    return socket;
  } finally {
    clearTimeout(timer);
    closed.removeEventListener('abort', giveUp);
    socket.off('error', reject).off('close', close);
  }
}
