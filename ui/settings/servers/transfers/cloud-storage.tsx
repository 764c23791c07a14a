import { useRef, useState } from 'react';
import { formatBytes } from '../../../../src/application/texts/formats.ts';
import { uiLocale } from '../../../../src/application/texts/language-forms.ts';
import type { CloudStorageEntry } from '../../../../src/domain/servers/cloud-storage.ts';
import type { RemoteEnvironment } from '../../../../src/domain/servers/environments.ts';
import { useApp } from '../../../app/app-context.tsx';
import { useAction } from '../../../app/use-action.ts';
import { useOptimisticResource } from '../../../app/use-optimistic-resource.ts';
import { useT } from '../../../app/use-t.ts';
import { Button } from '../../../kit/button.tsx';
import { Callout } from '../../../kit/callout.tsx';
import { ConfirmDialog } from '../../../kit/overlays/confirm-dialog.tsx';
import { Select } from '../../../kit/select.tsx';
import { LoadStatus } from './load-status.tsx';

/** What the cloud keeps for the user's projects. */
export function CloudStorage({ connectionId }: { readonly connectionId: string }) {
  const t = useT();
  const app = useApp();
  const { servers, toasts } = app;
  const action = useAction({ exclusive: true });
  const resource = useOptimisticResource(app, `storage:${connectionId}`, () =>
    servers.storageState(connectionId),
  );
  const [deleting, setDeleting] = useState<CloudStorageEntry | null>(null);
  /** A request that is repeated must not restore twice. */
  const requests = useRef(new Map<string, string>());
  const { objects = [], environments = [] } = resource.value ?? {};
  const busy = action.busy || resource.loading;

  // It is shown as the error.
  const refresh = () => resource.refresh().catch(() => null);

  const download = (objectId: string) =>
    void action.run(async () => {
      await servers.downloadCloudStorage(connectionId, objectId);
      await refresh();
    });

  const restore = (objectId: string, environmentId: string) =>
    void action.run(async () => {
      const place = `${objectId} ${environmentId}`;
      const requestId = requests.current.get(place) ?? crypto.randomUUID();
      requests.current.set(place, requestId);
      await servers.restoreCloudStorage(connectionId, objectId, environmentId, requestId);
      requests.current.delete(place);
      toasts.toastKey('remote.storage.restored');
      await refresh();
    });

  const remove = ({ id }: CloudStorageEntry) => {
    setDeleting(null);
    void action.run(() =>
      resource.mutate(
        known => ({ ...known, objects: known.objects.filter(object => object.id !== id) }),
        () => servers.tombstoneCloudStorage(connectionId, id),
      ),
    );
  };

  return (
    <section className="server-part" aria-label={t('remote.storage.title')}>
      <div className="server-part-head">
        <strong>{t('remote.storage.title')}</strong>
        <Button variant="ghost" size="sm" disabled={busy} onClick={() => void refresh()}>
          {t('remote.transfer.refresh')}
        </Button>
      </div>
      {action.error ? (
        <Callout tone="err">{action.error}</Callout>
      ) : (
        <LoadStatus resource={resource} label="remote.loading.storage" />
      )}
      <ul className="server-list">
        {objects
          .filter(({ state }) => state !== 'deleted')
          .map(object => (
            <StoredObject
              key={object.id}
              object={object}
              busy={busy}
              sources={environments.filter(({ status }) => status === 'stopped')}
              onDownload={() => download(object.id)}
              onRestore={environmentId => restore(object.id, environmentId)}
              onDelete={() => setDeleting(object)}
            />
          ))}
      </ul>
      <ConfirmDialog
        open={deleting !== null}
        title={t('remote.storage.deleteTitle')}
        confirmLabel={t('common.delete')}
        onConfirm={() => deleting && remove(deleting)}
        onCancel={() => setDeleting(null)}
      >
        {t('remote.storage.deleteHint')}
      </ConfirmDialog>
    </section>
  );
}

interface StoredObjectProps {
  readonly object: CloudStorageEntry;
  readonly busy: boolean;
  /** Where a backup can be restored. */
  readonly sources: readonly RemoteEnvironment[];
  readonly onDownload: () => void;
  readonly onRestore: (environmentId: string) => void;
  readonly onDelete: () => void;
}

function StoredObject({
  object: { kind, bytes, createdAt, state, soleCopy },
  busy,
  sources,
  onDownload,
  onRestore,
  onDelete,
}: StoredObjectProps) {
  const t = useT();
  const [chosen, setChosen] = useState('');
  const source = sources.some(({ id }) => id === chosen) ? chosen : '';
  const isCommitted = state === 'committed';
  const made = new Date(createdAt).toLocaleString(uiLocale(t.language), {
    dateStyle: 'medium',
    timeStyle: 'short',
  });
  return (
    <li className="server-part server-grant">
      <div className="server-part-head">
        <strong>{t(`remote.storage.kind.${kind}`)}</strong>
        <span className="server-hint">{t(`remote.storage.state.${state}`)}</span>
      </div>
      <p className="server-hint">
        {formatBytes(bytes, t.language)} · {made}
      </p>
      {soleCopy && <p className="server-hint">{t('remote.storage.soleCopy')}</p>}
      {isCommitted && kind === 'backup' && (
        <>
          <Select
            label={t('remote.storage.source')}
            visibleLabel
            value={source}
            disabled={busy}
            options={[
              { value: '', label: '—' },
              ...sources.map(({ id, projectId }) => ({ value: id, label: projectId })),
            ]}
            onChange={setChosen}
          />
          <div className="server-buttons">
            <Button size="sm" disabled={busy || source === ''} onClick={() => onRestore(source)}>
              {t('remote.transfer.restoreBackup')}
            </Button>
          </div>
        </>
      )}
      <div className="server-buttons">
        <Button size="sm" disabled={busy || !isCommitted} onClick={onDownload}>
          {t('project.home.download')}
        </Button>
        <Button
          variant="ghost"
          size="sm"
          disabled={busy || !isCommitted || soleCopy}
          onClick={onDelete}
        >
          {t('common.delete')}
        </Button>
      </div>
    </li>
  );
}
