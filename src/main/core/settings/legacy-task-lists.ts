import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { equal } from '../../../shared/unknown-values.ts';
import { legacySettingsForClient } from '../../ports/validators/settings/settings-document.ts';

/**
 * Pages see the lists of a default task cut to today's limits. One that comes back as it was shown
 * must not shorten the stored one.
 */
export function preserveLegacyTaskLists(
  incoming: TaskSettings,
  stored: TaskSettings | undefined,
): TaskSettings {
  const shown = stored && legacySettingsForClient({ defaultTask: stored }).defaultTask;
  if (!stored || !shown || shown === stored) return incoming;
  return {
    ...incoming,
    folders: fullList(incoming.folders, shown.folders, stored.folders),
    network: {
      ...incoming.network,
      allowlist: fullList(
        incoming.network.allowlist,
        shown.network.allowlist,
        stored.network.allowlist,
      ),
    },
    tools: {
      ...incoming.tools,
      connectors: fullList(
        incoming.tools.connectors,
        shown.tools.connectors,
        stored.tools.connectors,
      ),
    },
  };
}

function fullList<Entry>(
  incoming: readonly Entry[],
  shown: readonly Entry[],
  stored: readonly Entry[],
): readonly Entry[] {
  return shown.length < stored.length && equal(incoming, shown) ? stored : incoming;
}
