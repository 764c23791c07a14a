/** What the server that is chosen in the editor has for the task: projects, models and abilities. */
import { useState } from 'react';
import type { ServerReadiness } from '../../../src/application/schedules/server-problems.ts';
import { serverConnectionKey } from '../../../src/application/servers/server-values.ts';
import { serverModelId } from '../../../src/domain/models/model-choice.ts';
import type {
  RemoteModelEntry,
  RemoteProjectEntry,
} from '../../../src/domain/servers/environments.ts';
import type { RemoteConnectionInfo } from '../../../src/domain/servers/remote-connections.ts';
import { projectForDirectory } from '../../../src/domain/servers/server-tasks.ts';
import type { ExecutionTarget, TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useServerModels } from '../../models/use-server-models.ts';

/** Whoever looks through the places asks none of them. */
const DELAY_MS = 250;

export interface ServerCatalogue {
  /** Undefined for a task on this computer, and for a server that was removed. */
  readonly connection: RemoteConnectionInfo | undefined;
  readonly projects: readonly RemoteProjectEntry[];
  /** Null until they are read. */
  readonly models: readonly RemoteModelEntry[] | null;
  readonly failure: unknown;
  retry(): void;
  readiness(settings: TaskSettings): ServerReadiness;
}

export function useServerCatalogue(target: ExecutionTarget | undefined): ServerCatalogue {
  const { servers } = useApp();
  const remote = target?.kind === 'remote' ? target : null;
  const connection = useStore(({ remoteConnections }) =>
    remoteConnections.find(({ id }) => id === remote?.connectionId),
  );
  const isConnected = connection?.status === 'connected';
  const place = remote && isConnected ? remote : null;
  const key = [serverConnectionKey(connection), remote?.connectionId, remote?.directory];
  const [revision, setRevision] = useState(0);
  const options = { delayMs: DELAY_MS, keep: true, scope: remote?.connectionId };
  const projects = useResource(
    place && (() => servers.projects(place.connectionId)),
    [servers, ...key, revision],
    options,
  );
  const features = useResource(
    place && (() => servers.capabilities(place.connectionId, place.directory)),
    [servers, ...key, revision],
    options,
  );
  const { models, confirmedModels, ...offered } = useServerModels(target, {
    fetch: place !== null,
    revision,
  });
  const failure = projects.error ?? features.error ?? offered.failure;
  const isRead = projects.value && features.value && (confirmedModels || models.length > 0);
  return {
    connection,
    projects: projects.value ?? [],
    models: confirmedModels,
    failure,
    retry: () => setRevision(last => last + 1),
    readiness: ({ executionTarget, modelId, tools }) => ({
      isConnected,
      isDirect: connection?.kind === 'opencode',
      catalogue: failure ? 'failed' : isRead ? 'ready' : 'loading',
      features: features.value,
      hasProject: serverProjectOf(projects.value ?? [], connection, executionTarget) !== undefined,
      model: models.find(model => serverModelId(model) === modelId),
      tools,
    }),
  };
}

/** The project of the server in which the task works. */
export function serverProjectOf(
  projects: readonly RemoteProjectEntry[],
  connection: Pick<RemoteConnectionInfo, 'kind'> | undefined,
  target: ExecutionTarget | undefined,
): RemoteProjectEntry | undefined {
  if (target?.kind !== 'remote') return undefined;
  return connection?.kind === 'opencode'
    ? (projectForDirectory(projects, target.directory) ?? undefined)
    : projects.find(({ id }) => id === target.projectId);
}
