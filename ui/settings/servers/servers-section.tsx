/** The user's servers, those of the account that aren't here yet, and the ways to add one. */
import { useRef, useState } from 'react';
import { accountIdentityKey } from '../../../src/application/servers/enrollment-discovery.ts';
import { serverHostLabel } from '../../../src/application/servers/server-names.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { portErrorCode } from '../../../src/domain/ports/port-errors.ts';
import { enrollmentErrorKind } from '../../../src/domain/servers/enrollment.ts';
import { sameServerAddress } from '../../../src/domain/servers/server-address.ts';
import { cloudServersFirst, isTarnCloud } from '../../../src/domain/servers/server-tasks.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { type Action, useAction } from '../../app/use-action.ts';
import { type Resource, useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Button } from '../../kit/button.tsx';
import { Callout, CalloutHostContext } from '../../kit/callout.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { Menu, type MenuItem } from '../../kit/overlays/menu.tsx';
import { AddServerForm } from './add-server-form.tsx';
import { CloudServerCard } from './cloud-server-card.tsx';
import { EnrollmentFlow } from './enrollment-flow.tsx';
import { ServerCard } from './server-card.tsx';
import { UnaddedServer } from './unadded-server.tsx';
import { useCloudWorkspace } from './use-cloud-workspace.ts';
import './servers-section.css';

type View = 'list' | 'setup' | 'manual' | 'cloud';

/** What is wrong with a server stays in sight while it lasts. */
export function ServersSection() {
  return (
    <CalloutHostContext value={undefined}>
      <Servers />
    </CalloutHostContext>
  );
}

function Servers() {
  const t = useT();
  const { servers } = useApp();
  const connections = useStore(state => state.remoteConnections);
  const account = useStore(({ auth }) => accountIdentityKey(auth));
  const [chosenView, setView] = useState<View>('list');
  const view = chosenView === 'cloud' && account === null ? 'list' : chosenView;
  const { busy, error, setError, run: act } = useAction();
  const addButton = useRef<HTMLButtonElement>(null);
  const enrolled = useResource(
    account === null ? null : () => servers.accountServers(),
    [account],
    {
      keep: true,
      scope: account,
    },
  );
  const cloud = useCloudWorkspace(account, view === 'cloud', enrolled.reload);

  const open = (next: View) => {
    setError(null);
    setView(next);
  };
  const backToList = () => {
    open('list');
    requestAnimationFrame(() => addButton.current?.focus());
  };

  const accountServers = enrolled.value ?? [];
  const unadded = accountServers.filter(
    server => !connections.some(({ address }) => sameServerAddress(address, server.address)),
  );
  const isEmpty = connections.length === 0 && unadded.length === 0;
  return (
    <div className="servers-section">
      <div className="servers-head">
        <p className="item-page-hint">{t('remote.unified.intro')}</p>
        {view === 'list' && (
          <AddServerButton ref={addButton} withCloud={account !== null} onChoose={open} />
        )}
      </div>
      {error && <Callout tone="err">{error}</Callout>}
      {view === 'setup' && (
        <EnrollmentFlow
          onCancel={backToList}
          onDone={() => {
            backToList();
            enrolled.reload();
          }}
        />
      )}
      {view === 'manual' && (
        <AddServerForm busy={busy} act={act} onError={setError} onDone={backToList} />
      )}
      {view === 'cloud' && (
        <CloudServerCard cloud={cloud} busy={busy} act={act} onDone={backToList} />
      )}
      {view === 'list' && !isEmpty && (
        <ul className="server-list" aria-label={t('settings.servers')}>
          {cloudServersFirst(connections).map(connection => (
            <ServerCard
              key={connection.id}
              connection={connection}
              account={accountServers.find(({ address }) =>
                sameServerAddress(address, connection.address),
              )}
              cloud={
                isTarnCloud(connection) || serverHostLabel(connection) === cloud.workspace?.domain
              }
              busy={busy}
              act={act}
              onRemoved={enrolled.reload}
            />
          ))}
          {unadded.map(server => (
            <UnaddedServer
              key={server.id}
              server={server}
              disabled={busy || enrolled.loading}
              onAdd={() => void act(() => servers.importAccountServer(server.id), enrolled.reload)}
              onDelete={() =>
                void act(
                  () => servers.removeAccountServer(server.id),
                  isDeleted => isDeleted && enrolled.reload(),
                )
              }
            />
          ))}
        </ul>
      )}
      {view === 'list' && isEmpty && !enrolled.loading && enrolled.error === null && (
        <EmptyState
          icon="server"
          title={t('remote.emptyTitle')}
          hint={t('remote.unified.empty')}
          className="servers-empty"
        />
      )}
      {view === 'list' && <AccountServersState enrolled={enrolled} act={act} />}
    </div>
  );
}

interface AddServerButtonProps {
  readonly ref: React.RefObject<HTMLButtonElement | null>;
  readonly withCloud: boolean;
  readonly onChoose: (view: View) => void;
}

function AddServerButton({ ref, withCloud, onChoose }: AddServerButtonProps) {
  const t = useT();
  const [isOpen, setOpen] = useState(false);
  const ways: readonly (MenuItem & { readonly id: View })[] = [
    { id: 'setup', icon: 'terminal', label: t('remote.add.install') },
    { id: 'manual', icon: 'plug', label: t('remote.add.manual') },
    ...(withCloud ? [{ id: 'cloud', icon: 'cloud', label: t('remote.cloud.title') } as const] : []),
  ];
  return (
    <>
      <Button
        ref={ref}
        variant="primary"
        icon="plus"
        iconRight="chevronDown"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {t('remote.add')}
      </Button>
      <Menu
        open={isOpen}
        label={t('remote.add')}
        anchor={ref}
        align="end"
        items={ways}
        onSelect={id => onChoose(id as View)}
        onClose={() => setOpen(false)}
      />
    </>
  );
}

interface AccountServersStateProps {
  readonly enrolled: Resource<unknown>;
  readonly act: Action['run'];
}

/** How reading the servers of the account goes. */
function AccountServersState({ enrolled, act }: AccountServersStateProps) {
  const t = useT();
  const { auth } = useApp();
  const { routerUrl } = useStore(state => state.auth);
  const { error, loading, value, reload } = enrolled;
  if (error === null) {
    return loading && value === null ? <LoadingBox label={t('common.loading')} /> : null;
  }
  const text = errorMessageText(t, error);
  if (enrollmentErrorKind(portErrorCode(error) ?? '') !== 'signIn') {
    return <RetryCallout retry={reload}>{text}</RetryCallout>;
  }
  const signInAgain = (
    <Button size="sm" onClick={() => void act(() => auth.reauthenticate(routerUrl))}>
      {t('remote.enrollment.signInAgain')}
    </Button>
  );
  return (
    <Callout tone="err" actions={signInAgain}>
      {text}
    </Callout>
  );
}
