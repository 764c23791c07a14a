import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { AgentOptions } from '../agent-options.ts';
import { envKey } from './settings-keys.ts';

/** Equal for tasks that can share an environment: the engine and its sandbox take these only at their start. */
export function environmentKey(
  { agents, languageConsent, memory, skills }: AgentOptions,
  settings: TaskSettings,
  project: string | null,
): string {
  const { isolation, languageTools = null, tools } = settings;
  const isOnHost = isolation === 'none';
  return JSON.stringify([
    envKey(settings),
    agents(),
    languageTools,
    isOnHost ? languageConsent().allowed.toSorted() : null,
    isOnHost || !memory ? null : memory.directory(project),
    skills ? [tools.skills ?? null, tools.skillVersions ?? skills.revision()] : null,
  ]);
}
