/** How the row over the composer shows where a task runs. */
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { serverDisplayName, serverKind } from '../servers/server-names.ts';
import type { Translator } from '../texts/translator.ts';

export interface PlaceChip {
  readonly icon: 'monitor' | 'server' | 'cloud';
  readonly label: string;
  readonly title: string;
}

interface Place {
  readonly server: boolean;
  /** Missing for a server that was removed. */
  readonly connection: RemoteConnectionInfo | undefined;
  /** The name of the other computer that is shown. */
  readonly computer?: string | undefined;
}

export function placeChip(t: Translator, { server, connection, computer }: Place): PlaceChip {
  if (!server) {
    const label = computer ?? t('remote.local');
    return { icon: 'monitor', label, title: t('remote.target') };
  }
  const name = connection && serverDisplayName(t, connection);
  return {
    icon: connection ? serverKind(connection) : 'server',
    label: name ?? t('remote.target'),
    title: t('project.home.onServer', { name: name ?? t('project.home.serverUnavailable') }),
  };
}
