/** The tasks that one of the user's servers starts by itself. */
import { useState } from 'react';
import {
  describeSchedule,
  formatRunTime,
  nextRunText,
  scheduleCanFire,
} from '../../src/application/schedules/schedule-texts.ts';
import { serverJobKey } from '../../src/application/schedules/server-jobs.ts';
import type { EditableJob } from '../../src/application/schedules/server-schedules-controller.ts';
import { serverDisplayName, serverKind } from '../../src/application/servers/server-names.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import type { ScheduledTask } from '../../src/domain/schedules/scheduled-tasks.ts';
import { remoteJobRunSettings } from '../../src/domain/servers/job-run-settings.ts';
import type { RemoteConnectionInfo } from '../../src/domain/servers/remote-connections.ts';
import type { RemoteJobRun, RemoteJobView } from '../../src/domain/servers/server-jobs.ts';
import type { StoredProject } from '../../src/domain/settings/settings-document.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { type Action, useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { CompactPlaceBadge } from '../frame/place-badge.tsx';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { useLocalRuns } from './local-schedules.tsx';
import { RemoveJobDialog } from './remove-job-dialog.tsx';
import { type ScheduleDeeds, ScheduleRow } from './schedule-row.tsx';
import type { ServerWithJobs } from './use-server-jobs.ts';

interface ServerSchedulesProps extends ServerWithJobs {
  readonly now: number;
  readonly onEdit: (job: EditableJob) => void;
}

export function ServerSchedules({ connection, known, now, onEdit }: ServerSchedulesProps) {
  const action = useAction();
  const [historyOf, showHistoryOf] = useState<string | null>(null);
  const [removed, remove] = useState<RemoteJobView | null>(null);
  const jobs = known.jobs ?? [];
  return (
    <>
      <Trouble
        connection={connection}
        hasJobs={jobs.length > 0}
        failure={known.failure}
        action={action}
      />
      {jobs.map(job => (
        <ServerScheduleRow
          key={job.id}
          connection={connection}
          job={job}
          runs={known.runs}
          now={now}
          action={action}
          showsHistory={job.id === historyOf}
          onHistory={shown => showHistoryOf(shown ? job.id : null)}
          onEdit={onEdit}
          onRemove={() => remove(job)}
        />
      ))}
      {removed && (
        <RemoveJobDialog
          connection={connection}
          jobs={jobs}
          job={removed}
          now={now}
          onReview={remove}
          onClose={() => remove(null)}
        />
      )}
    </>
  );
}

interface TroubleProps {
  readonly connection: RemoteConnectionInfo;
  /** Known from when the server was last here. */
  readonly hasJobs: boolean;
  /** Why the newest jobs and runs can't be shown. */
  readonly failure: unknown;
  readonly action: Action;
}

function Trouble({ connection, hasJobs, failure, action }: TroubleProps) {
  const t = useT();
  const { serverSchedules } = useApp();
  const { status } = connection;
  const isConnected = status === 'connected';
  const isAway = !isConnected && status !== 'connecting';
  const unread = isConnected && failure !== undefined ? errorMessageText(t, failure) : null;
  const away = isAway && hasJobs ? t('scheduled.unified.offline') : null;
  const text = action.error ?? unread ?? away;
  if (text === null) return null;
  const retry = () => void action.run(() => serverSchedules.read(connection.id));
  return (
    <li className="schedule-trouble">
      <Callout
        tone="warn"
        actions={
          isConnected && (
            <Button size="sm" variant="ghost" disabled={action.busy} onClick={retry}>
              {t('common.retry')}
            </Button>
          )
        }
      >
        {serverDisplayName(t, connection)}: {text}
      </Callout>
    </li>
  );
}

interface ServerScheduleRowProps {
  readonly connection: RemoteConnectionInfo;
  readonly job: RemoteJobView;
  /** Of all jobs of the server. */
  readonly runs: readonly RemoteJobRun[];
  readonly now: number;
  readonly action: Action;
  readonly showsHistory: boolean;
  readonly onHistory: (shown: boolean) => void;
  readonly onEdit: (job: EditableJob) => void;
  readonly onRemove: () => void;
}

function ServerScheduleRow(props: ServerScheduleRowProps) {
  const { connection, job, now, showsHistory, onHistory } = props;
  const { id, name, timezone, nextRunAt } = job;
  /** The server waits for the end of the hand-over. */
  const enabled = job.enabled && job.ownership !== 'pending';
  const t = useT();
  const project = useStore(({ settings }) => projectNameOf(settings.projects, connection, job));
  const schedule = job.schedule ?? { kind: 'manual' };
  const { runs, lastRun, openLast } = useRuns(props);
  return (
    <ScheduleRow
      id={serverJobKey(connection.id, id)}
      name={name}
      place={
        <CompactPlaceBadge
          server={serverDisplayName(t, connection)}
          serverIcon={serverKind(connection)}
        />
      }
      schedule={[
        job.schedule && describeSchedule(t, schedule, timezone),
        project ?? t('project.home.serverProject'),
        timezone,
      ]
        .filter(Boolean)
        .join(' · ')}
      nextRun={nextRunText(t, { schedule, enabled, nextRunAt }, now, timezone)}
      lastRun={lastRun}
      deeds={{ ...useDeeds(props), openChat: openLast }}
      history={{ runs, shown: showsHistory, onShow: onHistory }}
    />
  );
}

function projectNameOf(
  projects: readonly StoredProject[],
  { id }: RemoteConnectionInfo,
  { projectId, directory }: RemoteJobView,
): string | undefined {
  const project = projects.find(
    ({ remote }) =>
      remote?.connectionId === id &&
      (remote.projectId === projectId || remote.directory === directory),
  );
  return project?.name || undefined;
}

function useDeeds(props: ServerScheduleRowProps): ScheduleDeeds {
  const { connection, job, now, action, onEdit, onRemove } = props;
  const { ownership, enabled, nextRunAt, activeRun, editable } = job;
  const { serverSchedules } = useApp();
  const server = connection.id;
  const isConnected = connection.status === 'connected';
  const disabled = action.busy || !isConnected;
  const isHeld = disabled || activeRun !== null;
  const does = (work: () => Promise<unknown>) => () => void action.run(work);
  const remove = { disabled: isHeld, onClick: onRemove };
  const reconnect = isConnected
    ? undefined
    : {
        disabled: action.busy || connection.status === 'connecting',
        onClick: does(() => serverSchedules.connect(server)),
      };
  if (ownership === 'pending') {
    const resume = { disabled, onClick: does(() => serverSchedules.resume(server, job)) };
    return { reconnect, resume, remove };
  }
  const canFire = scheduleCanFire({ schedule: job.schedule ?? { kind: 'manual' }, nextRunAt }, now);
  const canEdit = connection.kind === 'opencode' && editable === true;
  return {
    reconnect,
    toggle: canFire
      ? {
          on: enabled,
          disabled,
          onChange: next => void action.run(() => serverSchedules.setEnabled(server, job, next)),
        }
      : undefined,
    run: { disabled: isHeld, onClick: does(() => serverSchedules.run(server, job)) },
    edit: canEdit
      ? {
          disabled: isHeld,
          onClick: () =>
            void action.run(() => serverSchedules.editable(connection, job.id), onEdit),
        }
      : undefined,
    remove,
  };
}

/** The newest first, and after them those from the time when this computer still ran the task. */
function useRuns({ connection, job, runs, action }: ServerScheduleRowProps) {
  const t = useT();
  const { serverSchedules } = useApp();
  const { timezone } = job;
  const taken = useStore(({ scheduledTasks }) =>
    scheduledTasks.find(({ id }) => id === job.localTaskId),
  );
  const localRuns = useLocalRuns(taken?.lastRuns ?? NO_RUNS, timezone);
  const disabled = action.busy || connection.status !== 'connected';
  const own = runs.filter(({ jobId }) => jobId === job.id).toSorted((a, b) => b.dueAt - a.dueAt);
  const shown = own.map(run => {
    const { id, dueAt, state, error } = run;
    const text = `${formatRunTime(dueAt, t.language, timezone)} — ${t(`remote.jobs.run.${state}`)}`;
    const canOpen = remoteJobRunSettings(connection.id, connection.kind, job, run) !== null;
    const open = () => void action.run(() => serverSchedules.openRun(connection, job, run));
    return {
      key: id,
      short: text,
      text: error ? `${text} · ${errorMessageText(t, error)}` : text,
      openChat: canOpen ? { disabled, onClick: open } : undefined,
    };
  });
  const [newest] = shown;
  return {
    runs: [
      ...shown,
      ...localRuns.map(run => ({ ...run, text: `${run.text} · ${t('remote.local')}` })),
    ],
    lastRun: newest && { text: newest.short, failed: own[0]?.state === 'error' },
    openLast: newest?.openChat,
  };
}

const NO_RUNS: ScheduledTask['lastRuns'] = [];
