import { useState } from 'react';
import {
  type ApplyOutcome,
  isApplicable,
  type ResultReview,
  resultStageable,
} from '../../../../src/domain/servers/result-reviews.ts';
import type { TransferGrant } from '../../../../src/domain/servers/transfer-grants.ts';
import { useApp } from '../../../app/app-context.tsx';
import { useAction } from '../../../app/use-action.ts';
import { useOptimisticResource } from '../../../app/use-optimistic-resource.ts';
import { useT } from '../../../app/use-t.ts';
import { RetryCallout } from '../../../chats/retry-callout.tsx';
import { Button } from '../../../kit/button.tsx';
import { Callout } from '../../../kit/callout.tsx';
import { ConfirmDialog } from '../../../kit/overlays/confirm-dialog.tsx';
import { TextField } from '../../../kit/text-field.tsx';
import { LoadStatus } from './load-status.tsx';
import { type PickedFiles, ResultRecoveries } from './result-recoveries.tsx';
import { ResultReviewPanel } from './result-review-panel.tsx';
import { TransferGrantRow } from './transfer-grant-row.tsx';

const PROJECT_ID_MAX = 64;
const PROJECT_ID = /^[A-Za-z0-9_-]{1,64}$/;

interface ReviewRequest {
  readonly grantId: string;
  readonly environmentId: string;
}

/** Brings folders of this computer to a managed server, and back what tasks there made of them. */
export function ProjectTransfers({ connectionId }: { readonly connectionId: string }) {
  const t = useT();
  const app = useApp();
  const { servers } = app;
  const action = useAction({ exclusive: true });
  const resource = useOptimisticResource(app, `transfers:${connectionId}`, () =>
    servers.transferState(connectionId),
  );
  const [projectId, setProjectId] = useState('');
  const [done, setDone] = useState<string | null>(null);
  const [review, setReview] = useState<ResultReview | null>(null);
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  const [picked, setPicked] = useState<PickedFiles>({});
  /** What failed can be tried again. */
  const [requested, setRequested] = useState<ReviewRequest | null>(null);
  const [revoking, setRevoking] = useState<TransferGrant | null>(null);
  const { grants = [], environments = [], recoveries = [] } = resource.value ?? {};
  const busy = action.busy || resource.loading;

  // It is shown as the error.
  const refresh = () => resource.refresh().catch(() => null);

  function act<Result>(work: () => Promise<Result>, onDone: (result: Result) => void) {
    setDone(null);
    setRequested(null);
    void action.run(async () => {
      const result = await work();
      await refresh();
      return result;
    }, onDone);
  }

  const tellApplied = ({ applied, conflicts }: ApplyOutcome) =>
    setDone(t('remote.transfer.applied', { count: applied.length, conflicts: conflicts.length }));

  const fetchResult = (request: ReviewRequest, isRepeated: boolean) => {
    const { grantId, environmentId } = request;
    setDone(null);
    setRequested(request);
    void action.run(
      async () => {
        const known = isRepeated ? await resource.refresh() : resource.value;
        const grant = known?.grants.find(({ id }) => id === grantId);
        const environment = known?.environments.find(({ id }) => id === environmentId);
        if (!grant || !environment || !resultStageable(grant, environment)) return null;
        return servers.stageResult(grantId, environmentId);
      },
      result => {
        setReview(result);
        if (!result) return action.setError(t('remote.transfer.reviewTargetUnavailable'));
        setRequested(null);
        setSelected(new Set(result.files.filter(isApplicable).map(({ path }) => path)));
      },
    );
  };

  const revoke = ({ id }: TransferGrant) => {
    setRevoking(null);
    void action.run(() =>
      resource.mutate(
        known => ({ ...known, grants: known.grants.filter(grant => grant.id !== id) }),
        () => servers.revokeTransfer(id),
      ),
    );
  };

  return (
    <section className="server-part" aria-label={t('remote.transfer.title')}>
      <div className="server-part-head">
        <strong>{t('remote.transfer.title')}</strong>
      </div>
      <p className="server-hint">{t('remote.transfer.hint')}</p>
      {!action.error && <LoadStatus resource={resource} label="remote.loading.transfers" />}
      {action.error && requested && (
        <RetryCallout retry={() => fetchResult(requested, true)}>{action.error}</RetryCallout>
      )}
      {action.error && !requested && <Callout tone="err">{action.error}</Callout>}
      {done && <Callout tone="ok">{done}</Callout>}
      <TextField
        label={t('remote.projectId')}
        value={projectId}
        maxLength={PROJECT_ID_MAX}
        placeholder="my-project"
        spellCheck={false}
        onChange={event => setProjectId(event.currentTarget.value)}
      />
      <div className="server-buttons">
        <Button
          size="sm"
          icon="folder"
          busy={action.busy}
          disabled={busy || !PROJECT_ID.test(projectId)}
          onClick={() =>
            act(
              () => servers.prepareTransfer(connectionId, projectId),
              () => {},
            )
          }
        >
          {t('remote.transfer.prepare')}
        </Button>
      </div>
      <ul className="server-list">
        {grants
          .filter(({ state }) => state !== 'revoked')
          .map(grant => (
            <TransferGrantRow
              key={grant.id}
              grant={grant}
              busy={busy}
              environments={environments}
              onPublish={() =>
                act(
                  () => servers.publishTransfer(grant.id),
                  () => setDone(t('remote.transfer.published')),
                )
              }
              onRevoke={() => setRevoking(grant)}
              onReview={environmentId => fetchResult({ grantId: grant.id, environmentId }, false)}
              onRefresh={() => {
                setDone(null);
                void refresh();
              }}
              onSelect={() => {
                if (requested) action.setError(null);
                setRequested(null);
              }}
            />
          ))}
      </ul>
      {review && (
        <ResultReviewPanel
          review={review}
          busy={busy}
          selected={selected}
          onSelected={setSelected}
          onApply={() =>
            act(
              () => servers.applyResult(review.id, [...selected]),
              outcome => {
                tellApplied(outcome);
                setReview(null);
                setSelected(new Set());
              },
            )
          }
          onCancel={() => setReview(null)}
        />
      )}
      {recoveries.length > 0 && (
        <ResultRecoveries
          recoveries={recoveries}
          busy={busy}
          picked={picked}
          onPicked={setPicked}
          onRestore={({ id }) =>
            act(
              () => servers.recoverResult(id, [...(picked[id] ?? [])]),
              outcome => {
                tellApplied(outcome);
                setPicked({ ...picked, [id]: new Set() });
              },
            )
          }
        />
      )}
      <ConfirmDialog
        open={revoking !== null}
        title={t('remote.transfer.revoke')}
        confirmLabel={t('remote.transfer.revoke')}
        onConfirm={() => revoking && revoke(revoking)}
        onCancel={() => setRevoking(null)}
      >
        {t('remote.transfer.revokeConfirm')}
      </ConfirmDialog>
    </section>
  );
}
