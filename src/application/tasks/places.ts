/** The places where a task can run, and why one of them can't take it now. */
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { cloudServersFirst, isTarnCloud } from '../../domain/servers/server-tasks.ts';
import type { ExecutionTarget } from '../../domain/tasks/task-settings.ts';

export const LOCAL_PLACE_ID = '';

export type PlaceReason =
  | Exclude<RemoteConnectionInfo['status'], 'connected'>
  | 'models-unlinked'
  | 'budget-review'
  | 'fixed-home';

export interface TaskPlace extends Pick<RemoteConnectionInfo, 'id' | 'name' | 'nameSource'> {
  readonly kind: 'local' | 'server' | 'cloud';
  readonly connection: RemoteConnectionInfo | null;
  readonly available: boolean;
  readonly reason: PlaceReason | null;
}

/** The server on which a project lives: its tasks run nowhere else. */
interface Home {
  readonly connectionId: string;
}

export function listPlaces(
  connections: readonly RemoteConnectionInfo[],
  { localPlace, home }: { readonly localPlace: boolean; readonly home?: Home | undefined },
): readonly TaskPlace[] {
  const servers = cloudServersFirst(connections).map(server => serverPlace(server, home));
  return localPlace ? [thisComputer(home), ...servers] : servers;
}

function placeUnavailableReason(connection: RemoteConnectionInfo, home?: Home): PlaceReason | null {
  if (connection.status !== 'connected') return connection.status;
  if (!modelsLinked(connection)) return 'models-unlinked';
  if (connection.kind === 'cloud') return 'budget-review';
  return home && home.connectionId !== connection.id ? 'fixed-home' : null;
}

/** Managed servers bring the models along; one that is connected directly has to be linked. */
export function modelsLinked({ kind, router }: RemoteConnectionInfo): boolean {
  return kind !== 'opencode' || router?.status === 'linked';
}

export function placeIdOf(target: ExecutionTarget | undefined): string {
  return target?.kind === 'remote' ? target.connectionId : LOCAL_PLACE_ID;
}

export function firstServerPlace(places: readonly TaskPlace[]): TaskPlace | null {
  return places.find(({ kind, available }) => kind !== 'local' && available) ?? null;
}

function thisComputer(home: Home | undefined): TaskPlace {
  return {
    id: LOCAL_PLACE_ID,
    kind: 'local',
    name: '',
    nameSource: 'automatic',
    connection: null,
    available: !home,
    reason: home ? 'fixed-home' : null,
  };
}

function serverPlace(connection: RemoteConnectionInfo, home: Home | undefined): TaskPlace {
  const { id, name, nameSource } = connection;
  const reason = placeUnavailableReason(connection, home);
  return {
    id,
    kind: isTarnCloud(connection) ? 'cloud' : 'server',
    name,
    ...(nameSource && { nameSource }),
    connection,
    available: reason === null,
    reason,
  };
}
