/** Lets the virtual machine reach the services of this computer, each at a port of its own. */
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { log } from '../../services/log/log.ts';
import type { HostServiceRoute, ServiceRoute } from '../../services/sandbox/sandbox-driver.ts';
import {
  exposeInProcess,
  type GatewayExposure,
  hostInterfaceAddress,
} from '../../services/sandbox/wsl/gateway.ts';
import type { ShellPlatform } from '../shell-platform.ts';
import type { CloseStep } from '../shutdown.ts';

export class Gateways {
  readonly #os: ShellPlatform['os'];
  readonly #made: GatewayExposure[] = [];
  /** The latest of each service, by its port. */
  readonly #open = new Map<number, GatewayExposure>();
  readonly #turns = new SerialQueue<number>();

  constructor(os: ShellPlatform['os']) {
    this.#os = os;
  }

  /** The service, which then also tells where a virtual machine finds it. */
  before<Endpoint extends ServiceRoute>(endpoint: Endpoint | null) {
    if (!endpoint) return null;
    return { ...endpoint, gateway: () => this.#reach(endpoint) } satisfies HostServiceRoute;
  }

  closers(): readonly CloseStep[] {
    return this.#made.map(gateway => ({ name: 'gateway', close: () => gateway.close() }));
  }

  /** The service itself while this computer has no network of its own with a virtual machine. */
  #reach({ host: loopback, port }: ServiceRoute): Promise<ServiceRoute> {
    return this.#turns.run(port, async () => {
      // The network may get another address while we run.
      const host = this.#os === 'win32' ? hostInterfaceAddress() : null;
      if (host === null) return { host: loopback, port };
      const open = this.#open.get(port);
      if (open?.host === host) return open;
      const gateway = await exposeInProcess(host, port);
      this.#made.push(gateway);
      this.#open.set(port, gateway);
      log(`gateway ${host}:${gateway.port} → ${loopback}:${port}`);
      return gateway;
    });
  }
}
