/** How a connection to another place for tasks is named, and which kind of place it is. */
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { sameServerAddress } from '../../domain/servers/server-address.ts';
import { type NamedServer, serverNameWith } from '../../domain/servers/server-names.ts';
import { isTarnCloud, type ServerOwnership } from '../../domain/servers/server-tasks.ts';
import type { Translator } from '../texts/translator.ts';

export function serverHostLabel({ address }: Pick<RemoteConnectionInfo, 'address'>): string {
  return URL.parse(address)?.host || address;
}

export function serverKind(server: ServerOwnership): 'cloud' | 'server' {
  return isTarnCloud(server) ? 'cloud' : 'server';
}

/** A server that is saved here, or one that the account lists. */
export function serverDisplayName(t: Translator, server: NamedServer): string {
  return serverNameWith(t('remote.server'), server);
}

export function connectionForServer(
  server: { readonly address: string } | null | undefined,
  connections: readonly RemoteConnectionInfo[],
): RemoteConnectionInfo | undefined {
  if (!server) return undefined;
  return connections.find(({ address }) => sameServerAddress(address, server.address));
}
