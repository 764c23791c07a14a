import { useCallback, useEffect, useState } from 'react';
import type { ServerJobs } from '../../src/application/schedules/server-schedules-controller.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useInterval } from '../app/use-interval.ts';

const REFRESH_MS = 15_000;

/** The jobs of all servers, by their connections, and how to read those of one anew. */
export function useServerJobs() {
  const { serverSchedules } = useApp();
  const connections = useStore(state => state.remoteConnections);
  const [read, setRead] = useState<Readonly<Record<string, ServerJobs>>>({});
  const refresh = useCallback(
    async (id: string) => {
      const told = await serverSchedules.read(id);
      setRead(before => ({ ...before, [id]: told }));
    },
    [serverSchedules],
  );
  const connected = connections
    .filter(({ status }) => status === 'connected')
    .map(({ id }) => id)
    .join(' ');
  const refreshAll = useCallback(() => {
    for (const id of connected.split(' ').filter(Boolean)) void refresh(id);
  }, [connected, refresh]);
  useEffect(refreshAll, [refreshAll]);
  useInterval(refreshAll, REFRESH_MS);
  const servers = connections.map(connection => ({
    connection,
    known: read[connection.id] ?? serverSchedules.known(connection.id),
  }));
  return { servers, refresh };
}
