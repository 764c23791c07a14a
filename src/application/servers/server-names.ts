/** How a connection to another place for tasks is named, and which kind of place it is. */
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { sameServerAddress } from '../../domain/servers/server-address.ts';
import { isTarnCloud } from '../../domain/servers/server-tasks.ts';
import type { Translator } from '../texts/translator.ts';

/** What a host calls every server that its user has not named. */
const UNNAMED = /^VPS\b/i;

export function serverHostLabel({ address }: Pick<RemoteConnectionInfo, 'address'>): string {
  return URL.parse(address)?.host || address;
}

export function serverKind(connection: RemoteConnectionInfo): 'cloud' | 'server' {
  return isTarnCloud(connection) ? 'cloud' : 'server';
}

export function serverDisplayName(t: Translator, connection: RemoteConnectionInfo): string {
  if (serverKind(connection) === 'cloud') return 'Tarn Cloud';
  const { name, nameSource } = connection;
  return nameSource === 'custom' ? name : name.replace(UNNAMED, () => t('remote.server'));
}

export function connectionForServer(
  server: { readonly address: string } | null | undefined,
  connections: readonly RemoteConnectionInfo[],
): RemoteConnectionInfo | undefined {
  if (!server) return undefined;
  return connections.find(({ address }) => sameServerAddress(address, server.address));
}
