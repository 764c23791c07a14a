import type { EngineRuntime, EngineStartSpec } from './engine-runtime.ts';
import { RuntimeError } from './runtime-error.ts';

export async function startRuntime(
  spec: EngineStartSpec,
  request: typeof fetch = fetch,
): Promise<EngineRuntime> {
  void spec;
  void request;
  throw new RuntimeError('agent-startup-exited');
}
