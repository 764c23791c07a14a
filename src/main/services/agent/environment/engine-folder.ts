import { loadFolder } from '../../opencode/runtime/load-folder.ts';
import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment } from './running-environment.ts';

/** Before the first turn in the folder. */
export async function loadEngineFolder(
  context: AgentContext,
  { runtime, eventsAbort }: RunningEnvironment,
  directory: string,
): Promise<void> {
  const { signal } = eventsAbort;
  await context.quiet(`engine in ${directory}`, loadFolder(runtime.client, directory, { signal }));
}
