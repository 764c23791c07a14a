/** One saved server: how it stands, what can be done with it, and its details. */
import { useId, useState } from 'react';
import {
  serverDisplayName,
  serverHostLabel,
  serverKind,
} from '../../../src/application/servers/server-names.ts';
import type { AccountServer } from '../../../src/domain/servers/account-servers.ts';
import type { RemoteConnectionInfo } from '../../../src/domain/servers/remote-connections.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import type { Action } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';
import { type RowAction, useRowMenu } from '../../kit/overlays/use-row-menu.tsx';
import { Badge, Dot } from '../../kit/status-marks.tsx';
import { ServerDetails } from './server-details.tsx';
import { isConnectedDirectly, serverStatus } from './server-status.ts';
import { useRouterLink } from './use-router-link.ts';

interface ServerCardProps {
  readonly connection: RemoteConnectionInfo;
  /** The same server as the account lists it. */
  readonly account: AccountServer | undefined;
  readonly cloud: boolean;
  readonly busy: boolean;
  readonly act: Action['run'];
  /** It is gone from here, or from the account. */
  readonly onRemoved: () => void;
}

export function ServerCard(props: ServerCardProps) {
  const { connection, account, cloud, busy, act, onRemoved } = props;
  const { id, status } = connection;
  const t = useT();
  const { servers, auth } = useApp();
  const { kind: signIn, routerUrl } = useStore(state => state.auth);
  const detailsId = useId();
  const [isExpanded, setExpanded] = useState(false);
  const [isForgetting, setForgetting] = useState(false);
  const isSignedIn = signIn === 'signed-in';
  const isConnected = status === 'connected';
  const router = useRouterLink(connection, isConnectedDirectly(connection));
  const isLinked = isConnectedDirectly(connection) && router.status === 'linked';
  const state = serverStatus(connection, router.status, isSignedIn);
  const name = serverDisplayName(t, connection);
  const email = connection.kind === 'opencode' ? router.router?.user?.email : undefined;
  const subtitle = [serverHostLabel(connection), email].filter(part => part && part !== name);

  const expanding = (action: () => void) => () => {
    setExpanded(true);
    action();
  };
  const connectModels = expanding(() => {
    if (isSignedIn) router.link();
    else void auth.signIn(routerUrl);
  });
  const deleteFromAccount = (server: AccountServer) =>
    act(
      () => servers.removeAccountServer(server.id),
      isDeleted => isDeleted && onRemoved(),
    );

  const actions = (): readonly RowAction[] => [
    ...(isLinked
      ? [
          {
            id: 'refresh',
            icon: 'refresh',
            label: t('remote.router.refresh'),
            run: expanding(router.refresh),
          } as const,
          {
            id: 'relink',
            icon: 'link',
            label: t('remote.router.relink'),
            disabled: !isSignedIn || router.busy,
            run: expanding(router.link),
          } as const,
        ]
      : []),
    ...(isConnected
      ? [
          {
            id: 'disconnect',
            icon: 'power',
            label: t('remote.disconnect'),
            run: () => void act(() => servers.disconnect(id)),
          } as const,
        ]
      : []),
    ...(isLinked
      ? [
          {
            id: 'unlink',
            icon: 'logOut',
            label: t('remote.router.unlink'),
            danger: true,
            separatorBefore: true,
            run: expanding(router.unlink),
          } as const,
        ]
      : []),
    {
      id: 'forget',
      icon: 'trash',
      label: t('remote.forget'),
      danger: true,
      separatorBefore: isConnected && !isLinked,
      run: () => setForgetting(true),
    },
    ...(account && isSignedIn
      ? [
          {
            id: 'deleteAccount',
            icon: 'trash',
            label: t('remote.account.removeMenu'),
            danger: true,
            run: () => void deleteFromAccount(account),
          } as const,
        ]
      : []),
  ];
  const menu = useRowMenu<null>(t('remote.unified.actions'), actions);

  return (
    <li className={classNames('server-card', state.tone === 'warn' && 'needs-attention')}>
      <div className="server-row">
        <IconButton
          icon="chevronRight"
          size="xs"
          className="server-expand"
          label={t('remote.unified.details')}
          aria-expanded={isExpanded}
          aria-controls={isExpanded ? detailsId : undefined}
          onClick={() => setExpanded(!isExpanded)}
        />
        <Icon name={serverKind(connection)} />
        <div className="server-text">
          <p className="server-name">
            <strong>{name}</strong>
            {cloud && <Badge tone="accent">{t('remote.cloud.badge')}</Badge>}
          </p>
          {subtitle.length > 0 && <p className="server-hint">{subtitle.join(' · ')}</p>}
        </div>
        <span className="server-status" role="status">
          <Dot tone={state.tone} />
          {t(state.text)}
        </span>
        {status === 'connecting' && (
          <Button size="sm" disabled>
            {t('remote.status.connecting')}
          </Button>
        )}
        {state.remedy === 'reconnect' && (
          <Button size="sm" disabled={busy} onClick={() => void act(() => servers.connect(id))}>
            {t('remote.reconnect')}
          </Button>
        )}
        {state.remedy === 'connectModels' && (
          <Button size="sm" disabled={router.busy} onClick={connectModels}>
            {t('remote.unified.connectModels')}
          </Button>
        )}
        <IconButton
          icon="more"
          size="sm"
          label={t('remote.unified.actions')}
          aria-haspopup="menu"
          disabled={busy}
          onClick={event => menu.open(null, event, false)}
        />
        {menu.element}
      </div>
      {isExpanded && (
        <ServerDetails id={detailsId} connection={connection} account={account} router={router} />
      )}
      {isForgetting && (
        <ConfirmDialog
          open
          title={t('remote.forgetTitle')}
          confirmLabel={t('remote.forgetConfirm')}
          confirmIcon="trash"
          onCancel={() => setForgetting(false)}
          onConfirm={() => {
            setForgetting(false);
            void act(() => servers.remove(id), onRemoved);
          }}
        >
          {t('remote.forgetHint', { name })}
        </ConfirmDialog>
      )}
    </li>
  );
}
