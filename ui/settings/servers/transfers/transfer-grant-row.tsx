import { useState } from 'react';
import { formatBytes, formatCount } from '../../../../src/application/texts/formats.ts';
import type { RemoteEnvironment } from '../../../../src/domain/servers/environments.ts';
import { resultStageable } from '../../../../src/domain/servers/result-reviews.ts';
import type { TransferGrant } from '../../../../src/domain/servers/transfer-grants.ts';
import { useT } from '../../../app/use-t.ts';
import { Button } from '../../../kit/button.tsx';
import { Disclosure } from '../../../kit/disclosure.tsx';
import { Select } from '../../../kit/select.tsx';

const EXCLUDED_SHOWN = 100;

interface TransferGrantRowProps {
  readonly grant: TransferGrant;
  readonly busy: boolean;
  readonly environments: readonly RemoteEnvironment[];
  readonly onPublish: () => void;
  readonly onRevoke: () => void;
  readonly onReview: (environmentId: string) => void;
  readonly onRefresh: () => void;
  /** Another task was chosen. */
  readonly onSelect: () => void;
}

/** A folder of this computer that a server may have, or has. */
export function TransferGrantRow({
  grant,
  busy,
  environments,
  onPublish,
  onRevoke,
  onReview,
  onRefresh,
  onSelect,
}: TransferGrantRowProps) {
  const t = useT();
  const [chosen, setChosen] = useState('');
  const { label, projectId, files, bytes, excluded, state, manifestDigest, expiresAt } = grant;
  const isPublished = state === 'published';
  const results = environments.filter(environment => resultStageable(grant, environment));
  // One that was started again has no result to compare.
  const environmentId = results.some(({ id }) => id === chosen) ? chosen : '';
  return (
    <li className="server-part server-grant">
      <div className="server-part-head">
        <strong>
          {label} → {projectId}
        </strong>
        <span className="server-hint">
          {t('remote.transfer.summary', {
            files: formatCount(files, t.language),
            size: formatBytes(bytes, t.language),
          })}
        </span>
      </div>
      <p className="server-hint">
        {t(isPublished ? 'remote.transfer.published' : 'remote.transfer.localOnly')}
      </p>
      {excluded.length > 0 && (
        <Disclosure title={t('remote.transfer.excluded', { count: excluded.length })}>
          <ul className="server-files">
            {excluded.slice(0, EXCLUDED_SHOWN).map(path => (
              <li key={path} className="server-directory">
                {path}
              </li>
            ))}
          </ul>
        </Disclosure>
      )}
      {isPublished && results.length === 0 && (
        <p className="server-hint" role="status">
          {t('remote.transfer.noMatchingResults')}
        </p>
      )}
      {isPublished && (
        <Select
          label={t('remote.transfer.resultEnvironment')}
          visibleLabel
          value={environmentId}
          disabled={busy || results.length === 0}
          options={[
            { value: '', label: '—' },
            ...results.map(({ id }) => ({ value: id, label: id })),
          ]}
          onChange={id => {
            setChosen(id);
            onSelect();
          }}
        />
      )}
      <div className="server-buttons">
        {isPublished ? (
          <>
            <Button
              size="sm"
              disabled={busy || environmentId === ''}
              onClick={() => onReview(environmentId)}
            >
              {t('remote.transfer.reviewResult')}
            </Button>
            <Button variant="ghost" size="sm" disabled={busy} onClick={onRefresh}>
              {t('remote.transfer.refresh')}
            </Button>
          </>
        ) : (
          <Button
            size="sm"
            disabled={busy || manifestDigest === null || expiresAt <= Date.now()}
            onClick={onPublish}
          >
            {t('remote.transfer.publish')}
          </Button>
        )}
        <Button variant="ghost" size="sm" disabled={busy} onClick={onRevoke}>
          {t('remote.transfer.revoke')}
        </Button>
      </div>
    </li>
  );
}
