/** The server that the account's cloud runs for the user: made, woken and deleted here. */
import type { TextKey } from '../../../src/application/texts/translator.ts';
import type { CloudWorkspace } from '../../../src/domain/servers/account-servers.ts';
import { useApp } from '../../app/app-context.tsx';
import type { Action } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { Dot, type Tone } from '../../kit/status-marks.tsx';
import { type CloudWorkspaceState, isBeingLinked, isChanging } from './use-cloud-workspace.ts';

interface CloudServerCardProps {
  readonly cloud: CloudWorkspaceState;
  readonly busy: boolean;
  readonly act: Action['run'];
  readonly onDone: () => void;
}

export function CloudServerCard({ cloud, busy, act, onDone }: CloudServerCardProps) {
  const t = useT();
  const { servers } = useApp();
  const { workspace, loaded, error } = cloud;
  const beginning = loaded ? beginningOf(workspace, error) : null;
  const isMoving = workspace !== null && isChanging(workspace);
  return (
    <section
      className="cloud-workspace"
      aria-label={t('remote.cloud.title')}
      aria-busy={!loaded || busy || isMoving}
    >
      <div>
        <h4>{t('remote.cloud.workspace.title')}</h4>
        <p className="server-hint">{t('remote.cloud.workspace.hint')}</p>
      </div>
      {error && <RetryCallout retry={cloud.refresh}>{error}</RetryCallout>}
      {!loaded && <Spinner label={t('common.loading')} />}
      {loaded && !workspace && !error && <Callout>{t('remote.cloud.workspace.consent')}</Callout>}
      {workspace && <Workspace workspace={workspace} />}
      <div className="server-buttons">
        {beginning && (
          <Button
            variant="primary"
            busy={busy}
            onClick={() => void act(() => servers.ensureWorkspace(), cloud.set)}
          >
            {t(beginning)}
          </Button>
        )}
        {workspace && workspace.state !== 'deleting' && (
          <Button
            variant="danger"
            disabled={busy}
            onClick={() =>
              void act(
                () => servers.removeWorkspace(workspace.id),
                isRemoved => isRemoved && cloud.refresh(),
              )
            }
          >
            {t('remote.cloud.workspace.delete')}
          </Button>
        )}
        <Button variant="ghost" disabled={busy} onClick={onDone}>
          {t('common.close')}
        </Button>
      </div>
    </section>
  );
}

function Workspace({ workspace }: { readonly workspace: CloudWorkspace }) {
  const t = useT();
  const { domain, address, state, serverId } = workspace;
  return (
    <>
      <div className="server-card">
        <div className="server-row">
          <Icon name="globe" />
          <div className="server-text">
            <strong>{domain}</strong>
            <p className="server-hint">{address}</p>
          </div>
          <span className="server-status" role="status">
            {isChanging(workspace) ? <Spinner size={14} /> : <Dot tone={toneOf(workspace)} />}
            {isBeingLinked(workspace)
              ? t('remote.cloud.workspace.linking')
              : t(`remote.cloud.workspace.state.${state}`)}
          </span>
        </div>
      </div>
      {state === 'running' && serverId && (
        <p className="server-hint">{t('remote.cloud.workspace.ready')}</p>
      )}
      {state === 'failed' && <Callout tone="err">{t('remote.cloud.workspace.failed')}</Callout>}
    </>
  );
}

/** What the button that brings the workspace about is called; null while there is nothing to do. */
function beginningOf(workspace: CloudWorkspace | null, error: string | null): TextKey | null {
  if (!workspace) return error ? null : 'remote.cloud.workspace.create';
  if (workspace.state === 'sleeping') return 'remote.cloud.workspace.wake';
  return workspace.state === 'failed' ? 'remote.cloud.workspace.retry' : null;
}

function toneOf({ state }: CloudWorkspace): Tone {
  if (state === 'running') return 'ok';
  return state === 'failed' ? 'err' : 'neutral';
}
