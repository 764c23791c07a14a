import { useEffect } from 'react';
import { type ServerJobs, UNKNOWN_JOBS } from '../../src/application/schedules/server-jobs.ts';
import type { RemoteConnectionInfo } from '../../src/domain/servers/remote-connections.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useInterval } from '../app/use-interval.ts';

const REFRESH_MS = 15_000;

export interface ServerWithJobs {
  readonly connection: RemoteConnectionInfo;
  readonly known: ServerJobs;
}

/** What all servers start by themselves, read anew while the screen is open. */
export function useServerJobs(): readonly ServerWithJobs[] {
  const { serverSchedules } = useApp();
  const connections = useStore(state => state.remoteConnections);
  const serverJobs = useStore(state => state.serverJobs);
  const connected = connections
    .filter(({ status }) => status === 'connected')
    .map(({ id }) => id)
    .join(' ');
  const readAll = () => {
    for (const id of connected.split(' ').filter(Boolean)) void serverSchedules.read(id);
  };
  useEffect(readAll, [serverSchedules, connected]);
  useInterval(readAll, REFRESH_MS);
  return connections.map(connection => ({
    connection,
    known: serverJobs[connection.id] ?? UNKNOWN_JOBS,
  }));
}
