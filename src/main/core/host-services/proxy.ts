import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { DEFAULT_ROUTER_URL } from '../../../shared/build-settings.ts';
import { EgressPolicies } from '../../services/egress-proxy/egress-policies.ts';
import type { EgressPolicy } from '../../services/egress-proxy/egress-policy.ts';
import type {
  EgressLogEntry,
  EgressProxyHandle,
} from '../../services/egress-proxy/egress-proxy.ts';
import { log } from '../../services/log/log.ts';
import { forgetSecret, rememberSecret } from '../../services/log/secrets.ts';
import type { EgressEndpoint } from '../../services/sandbox/host-endpoints.ts';
import { OnDemand } from '../on-demand.ts';
import type { SettingsService } from '../settings/settings-service.ts';
import { LOOPBACK } from './host-services.ts';

export interface ProxyServices {
  readonly settings: Pick<SettingsService, 'doc'>;
  readonly auth: { routerUrl(): string };
}

/** The proxy with the policies of all live environments, each found by the environment's token. */
export class EgressWiring {
  readonly service: OnDemand<EgressProxyHandle>;
  readonly #services: ProxyServices;
  readonly #policies = new EgressPolicies();
  readonly #tasks = new Map<string, TaskSettings>();

  constructor(services: ProxyServices) {
    this.#services = services;
    this.service = new OnDemand(
      async () => {
        const { startEgressProxy } = await import('../../services/egress-proxy/egress-proxy.ts');
        const { policyFor } = this.#policies;
        const proxy = await startEgressProxy({ host: LOOPBACK, policyFor, onLog: logDecision });
        log(`egress proxy on ${LOOPBACK}:${proxy.port}`);
        return proxy;
      },
      service => service.close(),
    );
  }

  endpoint(): EgressEndpoint | null {
    const proxy = this.service.running ?? null;
    return (
      proxy && {
        host: proxy.host,
        port: proxy.port,
        register: (token, task) => {
          rememberSecret(token);
          this.#tasks.set(token, task);
          this.#applyPolicy(token, task);
        },
        unregister: token => {
          if (!this.#tasks.delete(token)) return;
          this.#policies.delete(token);
          proxy.revalidate(token);
          forgetSecret(token);
        },
      }
    );
  }

  repolicy(): void {
    for (const [token, task] of this.#tasks) this.#applyPolicy(token, task);
  }

  #applyPolicy(token: string, task: TaskSettings): void {
    this.#policies.set(token, this.#policyOf(task));
    this.service.running?.revalidate(token);
  }

  #policyOf({ network }: TaskSettings): EgressPolicy {
    const { settings, auth } = this.#services;
    const router = URL.parse(auth.routerUrl()) ?? new URL(DEFAULT_ROUTER_URL);
    return {
      mode: network.mode,
      allowlist: [...network.allowlist, ...(settings.doc.domainAllowlist ?? [])],
      routerHost: router.host,
    };
  }
}

function logDecision({ method, host, port, decision }: EgressLogEntry): void {
  const verdict = decision.allowed ? 'allow' : 'deny';
  log(`egress ${method} ${host}:${port} → ${verdict} (${decision.reason})`);
}
