/** A window's application over a real main process, with nothing drawn and no browser between. */

import { onTestFinished } from 'vitest';
import { createCore } from '../../../src/main/core/create-core.ts';
import type { ShellPlatform } from '../../../src/main/core/shell-platform.ts';
import { Emitter } from '../../../src/shared/emitter.ts';
import type { PortEvent } from '../../../src/shared/ipc.ts';
import { testPlatform } from '../test-platform.ts';
import { type PortCall, windowApplication } from './window-application.ts';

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
  const app = await windowApplication(between?.(call) ?? call, events);
  onTestFinished(() => app.dispose());
  await app.start();
  return { app, call };
}
