/** Marks that tell where a task or a project runs, and whether that place can be reached. */
import {
  serverDisplayName,
  serverHostLabel,
  serverKind,
} from '../../src/application/servers/server-names.ts';
import { platformIcon } from '../../src/application/texts/names.ts';
import type { Translator } from '../../src/application/texts/translator.ts';
import { isDeviceReachable } from '../../src/domain/computers/peers.ts';
import type { RemoteDevice } from '../../src/domain/computers/remote-control.ts';
import type { RemoteConnectionInfo } from '../../src/domain/servers/remote-connections.ts';
import type { ExecutionTarget } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { PresenceBadge } from '../computers/presence-badge.tsx';
import { classNames } from '../kit/class-names.ts';
import { Icon } from '../kit/icon.tsx';
import { IconLabel } from '../kit/icon-label.tsx';
import type { IconName } from '../kit/icon-paths.ts';
import './place-badge.css';

interface PlaceBadgeProps {
  readonly target?: ExecutionTarget | undefined;
  /** The server on which a project lives. */
  readonly home?: { readonly connectionId: string } | undefined;
  /** Another computer. */
  readonly computer?: Pick<RemoteDevice, 'name' | 'platform' | 'presence'> | undefined;
  readonly connections: readonly RemoteConnectionInfo[];
  /** The icon alone. */
  readonly compact?: boolean;
  /** Without it this computer goes without saying. */
  readonly showLocal?: boolean;
  /** A server by its address in place of its name. */
  readonly fullName?: boolean;
}

export function PlaceBadge({
  target,
  home,
  computer,
  connections,
  compact = false,
  showLocal = false,
  fullName = false,
}: PlaceBadgeProps) {
  const t = useT();
  if (computer) {
    const isAway = !isDeviceReachable(computer);
    const where = t('peers.onComputer', { name: computer.name });
    return (
      <>
        <Place
          icon={platformIcon(computer.platform)}
          label={isAway ? `${where} · ${t('project.home.offline')}` : where}
          compact={compact}
          offline={isAway}
        />
        <PresenceBadge presence={computer.presence} size={compact ? 12 : 14} />
      </>
    );
  }
  const remote = target?.kind === 'remote' ? target : home;
  if (!remote) {
    return showLocal && <Place icon="monitor" label={t('project.home.local')} compact={compact} />;
  }
  const connection = connections.find(({ id }) => id === remote.connectionId);
  const offline = connection?.status !== 'connected';
  const name = serverLabel(t, connection, fullName);
  const state = t(
    connection?.status === 'connecting' ? 'remote.status.connecting' : 'project.home.offline',
  );
  return (
    <Place
      icon={connection ? serverKind(connection) : 'server'}
      label={offline ? `${name} · ${state}` : name}
      compact={compact}
      offline={offline}
    />
  );
}

function serverLabel(
  t: Translator,
  connection: RemoteConnectionInfo | undefined,
  fullName: boolean,
): string {
  if (!connection) return t('project.home.serverUnavailable');
  if (!fullName) return t('project.home.onServer', { name: serverDisplayName(t, connection) });
  if (serverKind(connection) === 'cloud') return t('remote.cloud.badge');
  return t('remote.serverNamed', { address: serverHostLabel(connection) });
}

interface CompactPlaceBadgeProps {
  readonly computer?: Pick<RemoteDevice, 'name' | 'platform' | 'presence'> | undefined;
  /** The name of a server, which may be one that only the other computer knows. */
  readonly server?: string | null | undefined;
  readonly serverIcon?: 'cloud' | 'server';
}

/** For what this computer knows by another one's word; without either it is here. */
export function CompactPlaceBadge({
  computer,
  server,
  serverIcon = 'server',
}: CompactPlaceBadgeProps) {
  const t = useT();
  const parts = [
    server && t('project.home.onServer', { name: server }),
    computer && t('peers.onComputer', { name: computer.name }),
  ].filter(Boolean);
  const computerIcon = computer ? platformIcon(computer.platform) : 'monitor';
  return (
    <Place
      compact
      icon={server ? serverIcon : computerIcon}
      label={parts.join(' · ') || t('project.home.local')}
      offline={computer !== undefined && !isDeviceReachable(computer)}
    />
  );
}

interface PlaceProps {
  readonly icon: IconName;
  readonly label: string;
  readonly compact: boolean;
  readonly offline?: boolean;
}

function Place({ icon, label, compact, offline = false }: PlaceProps) {
  const className = classNames('place-badge', offline && 'is-offline');
  return compact ? (
    <span className={className} title={label} role="img" aria-label={label}>
      <Icon name={icon} size={12} />
    </span>
  ) : (
    <IconLabel className={className} icon={icon} text={label} title={label} />
  );
}
