import { serverConnectionKey } from '../../../src/application/servers/server-values.ts';
import type { ServerTools } from '../../../src/application/servers/servers-controller.ts';
import type { ExecutionTarget } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { type Resource, useResource } from '../../app/use-resource.ts';

/** What the task's server has for it; null for a task of this computer. */
export function useServerTools(target: ExecutionTarget | undefined): Resource<ServerTools> | null {
  const { servers } = useApp();
  const remote = target?.kind === 'remote' ? target : null;
  const source = useStore(({ remoteConnections }) =>
    serverConnectionKey(remoteConnections.find(({ id }) => id === remote?.connectionId)),
  );
  const tools = useResource(
    remote && (() => servers.tools(remote.connectionId, remote.directory)),
    [servers, remote?.connectionId, remote?.directory, source],
  );
  return remote && tools;
}
