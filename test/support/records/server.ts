import type {
  RemoteConnectionInfo,
  RemoteRouterState,
} from '../../../src/domain/servers/remote-connections.ts';

/** A server that is connected directly, with nothing to it but what a test is about. */
export function server(fields: Partial<RemoteConnectionInfo> = {}): RemoteConnectionInfo {
  return {
    id: 'own',
    name: 'Own',
    address: 'https://own.test',
    username: 'tarn',
    kind: 'opencode',
    status: 'connected',
    version: null,
    isolation: 'unverified',
    error: null,
    ...fields,
  };
}

export function routerLink(status: RemoteRouterState['status']): RemoteRouterState {
  return { status, routerUrl: 'https://router.test', user: null, error: null };
}
