/** What the agent's browser knows of a task, and where the task lets its pages go. */
import { isLoopbackHostname } from '../../../shared/loopback.ts';
import type { GuestRoute } from '../../../shell/guest-pages.ts';
import type { BrowserTask } from '../agent/permissions/external-actions.ts';

export interface BrowsingTask extends BrowserTask {
  /** Of the servers that the chat has started and that answer, as they are now. */
  serverOrigins(): readonly string[];
}

/** The egress proxy knows its callers by the token alone. */
const PROXY_USER = 'tarn';
const WEB_PROTOCOLS: readonly string[] = ['http:', 'https:', 'ws:', 'wss:'];

/** Asked for each request: the task's settings may have changed since the last one. */
export function routeOf(task: BrowsingTask, address: URL): GuestRoute {
  if (isChatServer(task, address)) return 'direct';
  const { isolation, network } = task.settings;
  if (!WEB_PROTOCOLS.includes(address.protocol) || network.mode === 'off') return 'refused';
  const { proxy } = task;
  if (!proxy) return isolation === 'none' ? 'system' : 'refused';
  // A task without isolation runs its commands on this very computer.
  if (isolation === 'none' && isLoopbackHostname(address.hostname)) return 'direct';
  return { port: proxy.port, user: PROXY_USER, password: proxy.token };
}

/** A server on "localhost" answers under every name of this computer. Servers here speak no TLS. */
export function isChatServer(task: BrowsingTask, address: URL | null): boolean {
  if (!address || !isPlain(address) || !isLoopbackHostname(address.hostname)) return false;
  return task
    .serverOrigins()
    .map(origin => URL.parse(origin))
    .some(
      server =>
        server?.protocol === 'http:' &&
        isLoopbackHostname(server.hostname) &&
        server.port === address.port,
    );
}

function isPlain({ protocol }: URL): boolean {
  return protocol === 'http:' || protocol === 'ws:';
}
