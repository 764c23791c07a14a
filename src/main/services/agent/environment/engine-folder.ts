import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment } from './running-environment.ts';

/**
 * Has the engine load its models and tools for a folder before the first turn there needs them. A
 * turn that is stopped while it loads them leaves them broken: nothing is answered there any more.
 */
export async function loadEngineFolder(
  context: AgentContext,
  { runtime, eventsAbort }: RunningEnvironment,
  directory: string,
): Promise<void> {
  const { signal } = eventsAbort;
  const loading = Promise.all([
    runtime.client.config.providers({ directory }, { signal }),
    runtime.client.mcp.status({ directory }, { signal }),
  ]);
  await context.quiet(`engine in ${directory}`, loading);
}
