/** What the user can do for a sandbox in trouble. How it stands arrives as events. */
import type { ControllerDeps } from '../app/controller-deps.ts';

export class SandboxController {
  readonly #core: Pick<ControllerDeps, 'ports' | 'store' | 'toasts' | 'flushSettings'>;

  constructor(core: Pick<ControllerDeps, 'ports' | 'store' | 'toasts' | 'flushSettings'>) {
    this.#core = core;
  }

  /** What can't be read stays as it was. */
  async refreshHostPermissions(): Promise<void> {
    const { ports, store } = this.#core;
    const hostPermissions = await ports.sandbox.hostPermissions().catch(() => null);
    if (hostPermissions) store.patch({ hostPermissions });
  }

  async restartSandbox(): Promise<void> {
    const { ports, toasts } = this.#core;
    await toasts.guarded(ports.sandbox.restart(), undefined);
  }

  /** With the settings as they are now. */
  async recreateSandbox(): Promise<void> {
    const { ports, toasts, flushSettings } = this.#core;
    const recreated = flushSettings().then(() => ports.sandbox.recreate());
    await toasts.guarded(recreated, undefined);
  }

  /** The caller shows why it failed. */
  reinstallHarness(): Promise<void> {
    return this.#core.ports.sandbox.reinstallHarness();
  }

  async fixFirewall(): Promise<void> {
    const { ports, toasts } = this.#core;
    const fixed = await ports.sandbox.fixFirewall().catch(() => false);
    if (!fixed) toasts.toastKey('sandbox.firewallFailed', 'error');
  }
}
