import { useMemo } from 'react';
import {
  readServerValue,
  serverConnectionKey,
  storeServerValue,
} from '../../../src/application/servers/server-values.ts';
import type { ServerTools } from '../../../src/application/servers/servers-controller.ts';
import type { ExecutionTarget } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { type Resource, useResource } from '../../app/use-resource.ts';

/** Who looks again so soon sees at once what was there, while it is asked for anew. */
const SHOWN_AGAIN_MS = 15_000;

interface HeldTools {
  readonly tools: ServerTools;
  readonly until: number;
}

/** What the task's server has for it; null for a task of this computer. */
export function useServerTools(target: ExecutionTarget | undefined): Resource<ServerTools> | null {
  const { servers } = useApp();
  const remote = target?.kind === 'remote' ? target : null;
  const source = useStore(({ remoteConnections }) =>
    serverConnectionKey(remoteConnections.find(({ id }) => id === remote?.connectionId)),
  );
  const key = `tools|${JSON.stringify([remote?.connectionId, remote?.directory, source])}`;
  const held = useMemo(() => {
    const known = readServerValue<HeldTools>(servers, key);
    return known && known.until > Date.now() ? known.tools : null;
  }, [servers, key]);
  const loaded = useResource(
    remote &&
      (async () => {
        const tools = await servers.tools(remote.connectionId, remote.directory);
        storeServerValue(servers, key, { tools, until: Date.now() + SHOWN_AGAIN_MS });
        return tools;
      }),
    [servers, key],
  );
  return remote && { ...loaded, value: loaded.value ?? held };
}

/** Whether the server has just told it: only then can something be said to be gone from there. */
export function isFresh({ value, loading, error }: Resource<unknown>): boolean {
  return value !== null && !loading && error === null;
}
