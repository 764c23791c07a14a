import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { AccountServer } from '../../../src/domain/servers/account-servers.ts';
import type { RemoteConnectionInfo } from '../../../src/domain/servers/remote-connections.ts';
import { useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Callout } from '../../kit/callout.tsx';
import { RouterLinkCard } from './router-link-card.tsx';
import { ServerEnvironments } from './server-environments.tsx';
import { ServerProjects } from './server-projects.tsx';
import { isConnectedDirectly } from './server-status.ts';
import { ServerUpdate } from './server-update.tsx';
import { CloudStorage } from './transfers/cloud-storage.tsx';
import { ProjectTransfers } from './transfers/project-transfers.tsx';
import type { RouterLink } from './use-router-link.ts';

interface ServerDetailsProps {
  readonly id: string;
  readonly connection: RemoteConnectionInfo;
  readonly account: AccountServer | undefined;
  readonly router: RouterLink;
}

export function ServerDetails({ id, connection, account, router }: ServerDetailsProps) {
  const t = useT();
  const { address, isolation, error, status } = connection;
  const { localPlace } = useCapabilities();
  const isConnected = status === 'connected';
  const isDirect = isConnectedDirectly(connection);
  return (
    <div className="server-details" id={id}>
      <dl className="server-facts">
        <dt>{t('remote.address')}</dt>
        <dd>{address}</dd>
        {isolation !== 'unverified' && (
          <>
            <dt>{t('remote.unified.isolation')}</dt>
            <dd>{t(`remote.isolation.${isolation}`)}</dd>
          </>
        )}
        {account && (
          <>
            <dt>{t('remote.unified.certificate')}</dt>
            <dd title={account.certificateSha256}>{shortDigest(account.certificateSha256)}</dd>
          </>
        )}
        {isDirect && <ServerUpdate connectionId={connection.id} />}
      </dl>
      {error && <Callout tone="err">{errorMessageText(t, new Error(error))}</Callout>}
      {isDirect && <RouterLinkCard router={router} />}
      {isDirect && router.status === 'linked' && <ServerProjects connectionId={connection.id} />}
      {isConnected && connection.kind === 'cloud' && <CloudStorage connectionId={connection.id} />}
      {isConnected && !isDirect && (
        <>
          <ServerEnvironments connectionId={connection.id} />
          {localPlace ? (
            <ProjectTransfers connectionId={connection.id} />
          ) : (
            <p className="server-hint">{t('remote.transfer.desktopOnly')}</p>
          )}
        </>
      )}
    </div>
  );
}

function shortDigest(digest: string): string {
  return `${digest.slice(0, 16)}…${digest.slice(-8)}`;
}
