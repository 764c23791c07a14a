/** What the user can do for a sandbox in trouble. How it stands arrives as events. */
import type { ControllerDeps } from '../app/controller-deps.ts';

export class SandboxController {
  readonly #core: Pick<ControllerDeps, 'ports' | 'toasts'>;

  constructor(core: Pick<ControllerDeps, 'ports' | 'toasts'>) {
    this.#core = core;
  }

  async restartSandbox(): Promise<void> {
    const { ports, toasts } = this.#core;
    await toasts.guarded(ports.sandbox.restart(), undefined);
  }

  async fixFirewall(): Promise<void> {
    const { ports, toasts } = this.#core;
    const fixed = await ports.sandbox.fixFirewall().catch(() => false);
    if (!fixed) toasts.toastKey('sandbox.firewallFailed', 'error');
  }
}
