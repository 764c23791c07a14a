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
  /** Whether tasks can run on the computer that is shown. */
  readonly localPlace: boolean;
  /** A task that has begun stays where it is. */
  readonly fixed: boolean;
  /** The name of the other computer that is shown. */
  readonly computer?: string | undefined;
}

export function placeChip(t: Translator, place: Place): PlaceChip {
  const { server, connection, localPlace, fixed, computer } = place;
  if (server) {
    const name = connection && serverDisplayName(t, connection);
    const shown = name ?? t('project.home.serverUnavailable');
    return {
      icon: connection ? serverKind(connection) : 'server',
      label: name ?? t('remote.target'),
      title: t('project.home.onServer', { name: shown }),
    };
  }
  const label = computer ?? t('remote.local');
  if (fixed) return { icon: 'monitor', label, title: t('composer.place.fixed') };
  if (localPlace || computer) return { icon: 'monitor', label, title: t('remote.target') };
  return { icon: 'server', label: t('web.noServerShort'), title: t('web.noServer') };
}
