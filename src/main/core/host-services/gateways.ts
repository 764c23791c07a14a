/** Lets the virtual machine reach the services of this computer, each at a port of its own. */
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { log } from '../../services/log/log.ts';
import type { ServiceRoute } from '../../services/sandbox/sandbox-driver.ts';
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

  /** Does nothing while this computer has no network with a virtual machine. */
  open({ port }: ServiceRoute): Promise<void> {
    return this.#turns.run(port, async () => {
      // The network may get another address while we run.
      const host = this.#os === 'win32' ? hostInterfaceAddress() : null;
      if (host === null || this.#open.get(port)?.host === host) return;
      const gateway = await exposeInProcess(host, port);
      this.#made.push(gateway);
      this.#open.set(port, gateway);
      log(`gateway ${host}:${gateway.port} → 127.0.0.1:${port}`);
    });
  }

  /** With the place at which the virtual machine finds the service. */
  shown<Endpoint extends ServiceRoute>(endpoint: Endpoint | null) {
    return endpoint && { ...endpoint, gateway: this.#open.get(endpoint.port) };
  }

  closers(): readonly CloseStep[] {
    return this.#made.map(gateway => ({ name: 'gateway', close: () => gateway.close() }));
  }
}
