import { messageOf } from '../../../../shared/unknown-values.ts';
import type { EngineRuntime, EngineStartSpec } from '../../opencode/runtime/engine-runtime.ts';
import { RuntimeUnreachableError } from '../../opencode/runtime/runtime-error.ts';
import { startRuntime } from '../../opencode/runtime/start-runtime.ts';

/** For the answer of an engine that already listens. */
const FIRST_HEALTH_MS = 20_000;

export interface EngineAttempts {
  readonly signal: AbortSignal;
  /** Gets what ends an engine that did not come up and could not be ended either. */
  readonly leaveBehind: (stop: () => Promise<void>) => void;
}

/** An engine that listens but can't be reached gets one more try, at a new port. */
export async function startEngine(
  log: (text: string) => void,
  { signal, leaveBehind }: EngineAttempts,
  spec: EngineStartSpec,
): Promise<EngineRuntime> {
  let isLeftBehind = false;
  const attempt = (readyTimeoutMs?: number) =>
    startRuntime({
      ...spec,
      readyTimeoutMs,
      signal,
      onCleanupFailure(stop, error) {
        isLeftBehind = true;
        leaveBehind(stop);
        log(`agent: failed to stop an engine during startup: ${messageOf(error)}`);
      },
    });
  try {
    return await attempt(FIRST_HEALTH_MS);
  } catch (error) {
    if (!(error instanceof RuntimeUnreachableError) || isLeftBehind) throw error;
    log('agent: the engine did not answer through the port bridge; starting again on a new port');
    return attempt();
  }
}
