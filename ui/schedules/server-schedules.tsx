/** The tasks that one of the user's servers starts by itself. */
import { useState } from 'react';
import {
  describeSchedule,
  formatRunTime,
  nextRunText,
  scheduleCanFire,
} from '../../src/application/schedules/schedule-texts.ts';
import type { ServerJobs } from '../../src/application/schedules/server-schedules-controller.ts';
import { serverDisplayName, serverKind } from '../../src/application/servers/server-names.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import { remoteJobRunSettings } from '../../src/domain/servers/job-run-settings.ts';
import type { RemoteConnectionInfo } from '../../src/domain/servers/remote-connections.ts';
import type { RemoteJobView } from '../../src/domain/servers/server-jobs.ts';
import { useApp } from '../app/app-context.tsx';
import { type Action, useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { CompactPlaceBadge } from '../frame/place-badge.tsx';
import { Button } from '../kit/button.tsx';
import { classNames } from '../kit/class-names.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { ConfirmDialog } from '../kit/overlays/confirm-dialog.tsx';
import { Switch } from '../kit/switch.tsx';

interface ServerSchedulesProps {
  readonly connection: RemoteConnectionInfo;
  readonly known: ServerJobs;
  readonly now: number;
  readonly onChanged: (connectionId: string) => Promise<void>;
}

export function ServerSchedules({ connection, known, now, onChanged }: ServerSchedulesProps) {
  const t = useT();
  const { toasts } = useApp();
  const action = useAction({ onError: text => toasts.toast(text, 'error') });
  const isConnected = connection.status === 'connected';
  return (
    <>
      {isConnected && known.failure !== undefined && known.jobs.length > 0 && (
        <li className="schedule-row" role="alert">
          <span />
          {serverDisplayName(t, connection)}: {errorMessageText(t, known.failure)}
        </li>
      )}
      {known.jobs
        .filter(({ ownership }) => ownership !== 'revoked')
        .map(job => (
          <ServerScheduleRow
            key={job.id}
            connection={connection}
            job={job}
            known={known}
            now={now}
            action={action}
            onChanged={onChanged}
          />
        ))}
    </>
  );
}

interface ServerScheduleRowProps extends ServerSchedulesProps {
  readonly job: RemoteJobView;
  readonly action: Action;
}

function ServerScheduleRow(props: ServerScheduleRowProps) {
  const { connection, job, known, now, action, onChanged } = props;
  const { id, name, timezone, nextRunAt, enabled, ownership } = job;
  const t = useT();
  const { serverSchedules } = useApp();
  /** As the user saw it: another revision of it must not be deleted unseen. */
  const [removed, remove] = useState<RemoteJobView | null>(null);
  const schedule = job.schedule ?? { kind: 'manual' };
  const run = known.runs
    .filter(({ jobId }) => jobId === id)
    .toSorted((a, b) => b.dueAt - a.dueAt)[0];
  const canOpen = run && remoteJobRunSettings(connection.id, connection.kind, job, run) !== null;
  const isPending = ownership === 'pending';
  const disabled = action.busy || connection.status !== 'connected';
  const change = (work: () => Promise<void>) =>
    void action.run(async () => {
      try {
        await work();
      } finally {
        await onChanged(connection.id);
      }
    });
  return (
    <li
      data-task={`${connection.id} ${id}`}
      tabIndex={-1}
      aria-label={name}
      className="schedule-row"
    >
      {/* Only tasks of this computer are changed several at once. */}
      <span />
      <div className="schedule-row-main">
        <strong>
          {name}{' '}
          <CompactPlaceBadge
            server={serverDisplayName(t, connection)}
            serverIcon={serverKind(connection)}
          />
        </strong>
        <span>
          {describeSchedule(t, schedule, timezone)} · {timezone}
        </span>
        <span className="schedule-row-runs">
          <span>
            {t('scheduled.nextRun')}:{' '}
            {nextRunText(t, { schedule, enabled, nextRunAt }, now, timezone)}
          </span>
          {run && (
            <span className={classNames(run.state === 'error' && 'is-failed')}>
              {t('scheduled.lastRun')}: {formatRunTime(run.dueAt, t.language, timezone)} —{' '}
              {t(`remote.jobs.run.${run.state}`)}
              {run.error && ` · ${errorMessageText(t, run.error)}`}
            </span>
          )}
        </span>
        {isPending && (
          <span>
            <Button
              size="sm"
              disabled={disabled}
              onClick={() => change(() => serverSchedules.resume(connection.id, job))}
            >
              {t('remote.jobs.resumeHandoff')}
            </Button>
          </span>
        )}
      </div>
      <div className="schedule-row-actions">
        {!isPending && scheduleCanFire({ schedule, nextRunAt }, now) && (
          <Switch
            className="schedule-row-switch"
            label={t('scheduled.enabled')}
            title={t('scheduled.enabled')}
            checked={enabled}
            disabled={disabled}
            onChange={next => change(() => serverSchedules.setEnabled(connection.id, job, next))}
          >
            {false}
          </Switch>
        )}
        {!isPending && (
          <IconButton
            icon="play"
            size="sm"
            className="schedule-row-run"
            label={t('scheduled.runNow')}
            disabled={disabled || job.activeRun !== null}
            onClick={() => change(() => serverSchedules.run(connection.id, job))}
          />
        )}
        {canOpen && (
          <IconButton
            icon="bot"
            size="sm"
            label={t('scheduled.openChat')}
            disabled={disabled}
            onClick={() => void action.run(() => serverSchedules.openRun(connection, job, run))}
          />
        )}
        <IconButton
          icon="trash"
          size="sm"
          label={t('common.delete')}
          disabled={disabled || job.activeRun !== null}
          onClick={() => remove(job)}
        />
      </div>
      <ConfirmDialog
        open={removed !== null}
        title={t('common.delete')}
        confirmLabel={t('common.delete')}
        confirmIcon="trash"
        disabled={disabled || removed?.revision !== job.revision}
        onConfirm={() => {
          remove(null);
          if (removed) change(() => serverSchedules.remove(connection.id, removed));
        }}
        onCancel={() => remove(null)}
      >
        {t('scheduled.removeText', { name })}
      </ConfirmDialog>
    </li>
  );
}
