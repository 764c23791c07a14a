import { useSyncExternalStore } from 'react';
import { loadServerModels, serverModelsKey } from '../../src/application/servers/server-models.ts';
import {
  readServerValue,
  serverConnectionKey,
  subscribeServerValues,
} from '../../src/application/servers/server-values.ts';
import type { RemoteModelEntry } from '../../src/domain/servers/environments.ts';
import type { ExecutionTarget } from '../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useResource } from '../app/use-resource.ts';

export interface ServerModels {
  /** What the window knows of, which another screen may have read. */
  readonly models: readonly RemoteModelEntry[];
  /** Null until they were read for this screen. */
  readonly confirmedModels: readonly RemoteModelEntry[] | null;
  /** Told only while there is nothing to show. */
  readonly loading: boolean;
  readonly failure: unknown;
}

interface ServerModelsOptions {
  /** Otherwise only what is known already is shown. */
  readonly fetch?: boolean;
  /** Not satisfied with an answer that another screen has asked for. */
  readonly fresh?: boolean;
  /** A higher one reads them again. */
  readonly revision?: number;
}

const NONE: readonly RemoteModelEntry[] = [];

/** The models that a task's server offers; none for a task on this computer. */
export function useServerModels(
  target: ExecutionTarget | undefined,
  { fetch = false, fresh = false, revision = 0 }: ServerModelsOptions = {},
): ServerModels {
  const { servers } = useApp();
  const remote = target?.kind === 'remote' ? target : null;
  const source = useStore(({ remoteConnections }) =>
    serverConnectionKey(remoteConnections.find(({ id }) => id === remote?.connectionId)),
  );
  const key = remote && serverModelsKey(remote.connectionId, remote.directory, source);
  const known = useSyncExternalStore(subscribeServerValues, () =>
    key === null ? undefined : readServerValue<readonly RemoteModelEntry[]>(servers, key),
  );
  const read = useResource(
    remote && fetch
      ? () =>
          loadServerModels(servers, remote.connectionId, remote.directory, {
            source,
            force: fresh || revision > 0,
          })
      : null,
    [servers, key, fresh, revision],
  );
  return {
    models: known ?? NONE,
    confirmedModels: read.value,
    loading: !known && read.loading,
    failure: known ? null : read.error,
  };
}
