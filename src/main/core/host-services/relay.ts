import type { RelayUsage } from '../../../domain/chats/chat-records.ts';
import { log } from '../../services/log/log.ts';
import type { RelayRetry } from '../../services/router-relay/relayed-request.ts';
import type { RelayHandle } from '../../services/router-relay/router-relay.ts';
import type { RelayEndpoint } from '../../services/sandbox/host-endpoints.ts';
import { OnDemand } from '../on-demand.ts';
import { LOOPBACK } from './host-services.ts';

/** Who hears what the engines' requests to the router cost and how they fare. */
export interface RelayListener {
  recordUsage(usage: RelayUsage): void;
  networkRetry(sessionId: string | null, retry: RelayRetry | null): void;
  usageDraining(sessionId: string | null, draining: boolean): void;
  isOutOfContext(sessionId: string): boolean;
}

export interface RelayServices {
  readonly auth: { routerUrl(): string };
  /** The user's router key while signed in. */
  readonly key: () => string | undefined;
  readonly agent: () => RelayListener | undefined;
  readonly trace: boolean;
}

export function relayEndpoint(relay: RelayHandle): RelayEndpoint {
  const { host, port } = relay;
  return { host, port, issue: () => relay.issue(), revoke: token => relay.revoke(token) };
}

export function createRelay(services: RelayServices): OnDemand<RelayHandle> {
  const { auth, agent, trace } = services;
  return new OnDemand(
    async () => {
      const { startRouterRelay } = await import('../../services/router-relay/router-relay.ts');
      const relay = await startRouterRelay({
        host: LOOPBACK,
        target() {
          const key = services.key();
          return key === undefined ? null : { origin: auth.routerUrl(), key };
        },
        onUsage: usage => agent()?.recordUsage(usage),
        onRetry: (sessionId, retry) => agent()?.networkRetry(sessionId, retry),
        onDrain: (sessionId, draining) => agent()?.usageDraining(sessionId, draining),
        isOutOfContext: sessionId => agent()?.isOutOfContext(sessionId) ?? false,
        log,
        trace,
      });
      log(`router relay on ${LOOPBACK}:${relay.port}`);
      return relay;
    },
    service => service.close(),
  );
}
