/** Deletes a job of a server, unless it has become another one since the user has seen it. */
import { useState } from 'react';
import { describeSchedule, nextRunText } from '../../src/application/schedules/schedule-texts.ts';
import { isOutcomeUnknown, portErrorCode } from '../../src/domain/ports/port-errors.ts';
import type { RemoteConnectionInfo } from '../../src/domain/servers/remote-connections.ts';
import type { RemoteJobView } from '../../src/domain/servers/server-jobs.ts';
import { useApp } from '../app/app-context.tsx';
import { useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { RemoveScheduleDialog } from './remove-schedule-dialog.tsx';

interface RemoveJobDialogProps {
  readonly connection: RemoteConnectionInfo;
  /** As the server tells them now. */
  readonly jobs: readonly RemoteJobView[];
  /** As the user saw it when they wanted it deleted. */
  readonly job: RemoteJobView;
  readonly now: number;
  /** The user has seen how it is now, and still wants it deleted. */
  readonly onReview: (job: RemoteJobView) => void;
  readonly onClose: () => void;
}

/** What became of a deletion that failed is read from the server before it can be tried again. */
type Check = 'under way' | 'failed' | 'done' | null;

export function RemoveJobDialog(props: RemoveJobDialogProps) {
  const { connection, jobs, job, now, onReview, onClose } = props;
  const t = useT();
  const { serverSchedules } = useApp();
  const { busy, error, run, setError } = useAction({ exclusive: true });
  const [check, setCheck] = useState<Check>(null);
  const listed = jobs.find(({ id }) => id === job.id);
  const isAsSeen = listed?.revision === job.revision && listed.activeRun === null;

  const readAgain = async () => {
    setCheck('under way');
    setCheck((await serverSchedules.read(connection.id)) ? 'done' : 'failed');
  };
  const remove = () =>
    run(async () => {
      try {
        await serverSchedules.remove(connection.id, job);
      } catch (failure) {
        const isStale = portErrorCode(failure) === 'job-revision-conflict';
        if (isStale || isOutcomeUnknown(failure)) void readAgain();
        throw failure;
      }
    }, onClose);

  function obstacle() {
    if (busy || (isAsSeen && check === null)) return undefined;
    if (connection.status !== 'connected') return t('scheduled.unified.targetUnavailable');
    if (check === 'under way') return t('scheduled.remove.checking');
    if (check === 'failed') {
      return (
        <Callout
          tone="warn"
          actions={
            <Button size="sm" onClick={() => void readAgain()}>
              {t('common.retry')}
            </Button>
          }
        >
          {t('scheduled.remove.checkFailed')}
        </Callout>
      );
    }
    if (!listed) return t('scheduled.remove.noLongerListed');
    if (listed.activeRun !== null) return t('scheduled.remove.running');
    return (
      <JobReview
        job={listed}
        now={now}
        onReview={() => {
          setError(null);
          setCheck(null);
          onReview(listed);
        }}
      />
    );
  }

  const shown = obstacle();
  return (
    <RemoveScheduleDialog
      name={job.name}
      busy={busy}
      disabled={shown !== undefined || connection.status !== 'connected'}
      obstacle={
        shown ??
        (error && (
          <>
            {t('scheduled.removeText', { name: job.name })}
            <Callout tone="warn">{error}</Callout>
          </>
        ))
      }
      onConfirm={() => void remove()}
      onClose={onClose}
    />
  );
}

interface JobReviewProps {
  readonly job: RemoteJobView;
  readonly now: number;
  readonly onReview: () => void;
}

function JobReview({ job, now, onReview }: JobReviewProps) {
  const { name, schedule, timezone, enabled, nextRunAt } = job;
  const t = useT();
  const timing = { schedule: schedule ?? { kind: 'manual' as const }, enabled, nextRunAt };
  const nextRun = `${t('scheduled.nextRun')}: ${nextRunText(t, timing, now, timezone)}`;
  return (
    <Callout
      tone="warn"
      actions={
        <Button size="sm" onClick={onReview}>
          {t('scheduled.remove.review')}
        </Button>
      }
    >
      <p>{t('scheduled.remove.reviewHint', { name })}</p>
      <p>{schedule ? `${describeSchedule(t, schedule, timezone)} · ${nextRun}` : nextRun}</p>
    </Callout>
  );
}
