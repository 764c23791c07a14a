/** A window's application over a real main process, with nothing drawn and no browser between. */
import { onTestFinished } from 'vitest';
import { AppCore } from '../../src/application/app/app-core.ts';
import { initialAppState } from '../../src/application/app/app-state.ts';
import { desktopCapabilities } from '../../src/application/ports/capabilities.ts';
import { createPorts } from '../../src/application/ports/create-ports.ts';
import { createCore } from '../../src/main/core/create-core.ts';
import type { ShellPlatform } from '../../src/main/core/shell-platform.ts';
import { Emitter } from '../../src/shared/emitter.ts';
import type { PortEvent } from '../../src/shared/ipc.ts';
import { buildPortsApi } from '../../src/shared/ports-api.ts';
import { testPlatform } from './test-platform.ts';

type PortCall = (method: string, args: readonly unknown[]) => Promise<unknown>;

export interface CoreWindowOptions extends Partial<ShellPlatform> {
  /** Stands between the window and the main process. */
  readonly between?: (call: PortCall) => PortCall;
}

export async function openCoreWindow({ between, ...platform }: CoreWindowOptions = {}) {
  const events = new Emitter<PortEvent>();
  const emit = (event: PortEvent) => events.emit(event);
  const main = await createCore(testPlatform({ emit, ...platform }).platform);
  onTestFinished(() => main.shutdown());
  const call: PortCall = async (method, args) =>
    method === 'sandbox.state' ? { kind: 'idle' } : main.dispatch(method, args);
  const raw = buildPortsApi(between?.(call) ?? call, {
    attachFiles: async () => [],
    onEvent: listener => events.subscribe(listener),
  });
  const app = new AppCore(
    await createPorts(raw),
    { openExternal: async () => true },
    {
      capabilities: desktopCapabilities('linux'),
      version: '1.2.3',
      initialState: initialAppState('linux'),
    },
  );
  onTestFinished(() => app.dispose());
  await app.start();
  return { app, call };
}
