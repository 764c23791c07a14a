/** How a connection to another place for tasks is named, and which kind of place it is. */
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { sameServerAddress } from '../../domain/servers/server-address.ts';
import { isTarnCloud, type ServerOwnership } from '../../domain/servers/server-tasks.ts';
import type { Translator } from '../texts/translator.ts';

/** What a host calls every server that its user has not named. */
const UNNAMED = /^VPS\b/i;

export function serverHostLabel({ address }: Pick<RemoteConnectionInfo, 'address'>): string {
  return URL.parse(address)?.host || address;
}

export function serverKind(server: ServerOwnership): 'cloud' | 'server' {
  return isTarnCloud(server) ? 'cloud' : 'server';
}

/** A server that is saved here, or one that the account lists. */
export function serverDisplayName(
  t: Translator,
  server: ServerOwnership & Pick<RemoteConnectionInfo, 'name' | 'nameSource'>,
): string {
  if (serverKind(server) === 'cloud') return 'Tarn Cloud';
  const { name, nameSource } = server;
  return nameSource === 'custom' ? name : name.replace(UNNAMED, () => t('remote.server'));
}

export function connectionForServer(
  server: { readonly address: string } | null | undefined,
  connections: readonly RemoteConnectionInfo[],
): RemoteConnectionInfo | undefined {
  if (!server) return undefined;
  return connections.find(({ address }) => sameServerAddress(address, server.address));
}
