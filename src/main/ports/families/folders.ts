/** The folders that the user granted to the agent. */
import { resolve } from 'node:path';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { hostPath } from '../validators/ipc-validate.ts';
import { byPath } from './file-routes.ts';
import { settingsWithoutFolder } from './settings-without-folder.ts';

export function foldersMethods({
  grants,
  settings,
  agent,
  scheduler,
}: Pick<PortContext, 'grants' | 'settings'> & {
  readonly agent: Pick<PortContext['agent'], 'load'>;
  readonly scheduler: Pick<PortContext['scheduler'], 'folderRevoked'>;
}): PortHandlers<'folders'> {
  return {
    'folders.list': async () => [...grants.list()],

    'folders.revoke': byPath(async path => {
      const folder = resolve(hostPath(path));
      if (!grants.remove(folder)) return false;
      await (await agent.load()).revokeFolder(folder);
      await scheduler.folderRevoked(folder);
      await settings.queued(() => {
        settings.change(settingsWithoutFolder(settings.doc, folder));
        // Tells the other windows.
        settings.applyPreferences();
      });
      return true;
    }),
  };
}
