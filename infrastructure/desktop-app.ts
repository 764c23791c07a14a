/** Starts the application of this computer in its own window. */
import { AppCore } from '../src/application/app/app-core.ts';
import { initialAppState } from '../src/application/app/app-state.ts';
import { createPorts } from '../src/application/ports/create-ports.ts';
import { portErrorCode } from '../src/domain/port-errors.ts';
import type { SandboxState } from '../src/domain/sandbox-state.ts';
import type { PortsApi, TarnApi } from '../src/shared/ports-api.ts';
import { startupCapabilities } from './desktop-bridge.ts';

/** Settles when everything that the first screen needs is there. */
export async function startDesktopApp(tarn: TarnApi): Promise<AppCore> {
  if (!tarn.ports) throw new Error('this window has no ports');
  const ports = await createPorts(withSandboxState(tarn.ports), { nativeFileDialog: true });
  const capabilities = startupCapabilities();
  const app = new AppCore(ports, tarn.shell, {
    capabilities,
    version: tarn.version,
    window: tarn.window,
    initialState: initialAppState(capabilities.executionPlatform),
  });
  await app.start();
  tarn.window.onSettingsChanged(settings => app.settings.adopt(settings));
  addEventListener('pagehide', () => app.settings.sendUnsaved());
  return app;
}

/**
 * Until the main process has a sandbox to tell of, none runs; windows can't start without knowing.
 * Goes when "sandbox.state" is served.
 */
function withSandboxState(ports: PortsApi): PortsApi {
  const state = async (): Promise<unknown> => {
    try {
      return await ports.sandbox.state();
    } catch (error) {
      if (portErrorCode(error) !== 'unknown-port-method') throw error;
      return { kind: 'idle' } satisfies SandboxState;
    }
  };
  return { ...ports, sandbox: { ...ports.sandbox, state } };
}
