/** What the row of a server says of it, and what can be done about that. */
import type { TextKey } from '../../../src/application/texts/translator.ts';
import type {
  RemoteConnectionInfo,
  RemoteRouterState,
} from '../../../src/domain/servers/remote-connections.ts';
import type { Tone } from '../../kit/status-marks.tsx';

export interface ServerStatus {
  readonly text: TextKey;
  readonly tone: Tone;
  readonly remedy?: 'reconnect' | 'connectModels';
}

export function isConnectedDirectly({ kind, status }: RemoteConnectionInfo): boolean {
  return kind === 'opencode' && status === 'connected';
}

export function serverStatus(
  connection: RemoteConnectionInfo,
  router: RemoteRouterState['status'],
  isSignedIn: boolean,
): ServerStatus {
  const { status } = connection;
  if (status === 'connecting') return { text: 'remote.status.connecting', tone: 'neutral' };
  if (status !== 'connected') {
    const tone = status === 'disconnected' ? 'neutral' : 'err';
    return { text: `remote.status.${status}`, tone, remedy: 'reconnect' };
  }
  if (!isConnectedDirectly(connection)) return { text: 'remote.status.connected', tone: 'ok' };
  if (router === 'linked') return { text: 'remote.unified.ready', tone: 'ok' };
  if (router === 'authorizing') return { text: 'remote.router.status.authorizing', tone: 'warn' };
  const text = isSignedIn ? 'remote.unified.modelsMissing' : 'remote.unified.modelsRequired';
  return { text, tone: 'warn', remedy: 'connectModels' };
}
