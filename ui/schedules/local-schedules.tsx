/** The scheduled tasks of the computer that is shown. */
import { useState } from 'react';
import { undeletedChat } from '../../src/application/chats/stored-chats.ts';
import {
  describeSchedule,
  formatRunTime,
  nextRunText,
  scheduleCanFire,
} from '../../src/application/schedules/schedule-texts.ts';
import { serverDisplayName, serverKind } from '../../src/application/servers/server-names.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import type { Translator } from '../../src/application/texts/translator.ts';
import type {
  RemoteOwner,
  ScheduledRun,
  ScheduledTask,
} from '../../src/domain/schedules/scheduled-tasks.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import type { Selection } from '../bulk/use-selection.ts';
import { CompactPlaceBadge } from '../frame/place-badge.tsx';
import { RemoveScheduleDialog } from './remove-schedule-dialog.tsx';
import { type PastRun, ScheduleRow } from './schedule-row.tsx';

interface LocalSchedulesProps {
  readonly tasks: readonly ScheduledTask[];
  readonly now: number;
  readonly selection: Selection;
  readonly onEdit: (task: ScheduledTask) => void;
}

export function LocalSchedules({ tasks, now, selection, onEdit }: LocalSchedulesProps) {
  const { scheduled } = useApp();
  const [historyOf, showHistoryOf] = useState<string | null>(null);
  const [removed, remove] = useState<ScheduledTask | null>(null);
  return (
    <>
      {tasks.map(task => (
        <LocalScheduleRow
          key={task.id}
          task={task}
          now={now}
          selection={selection}
          showsHistory={task.id === historyOf}
          onHistory={shown => showHistoryOf(shown ? task.id : null)}
          onEdit={() => onEdit(task)}
          onRemove={() => remove(task)}
        />
      ))}
      {removed && (
        <RemoveScheduleDialog
          name={removed.name}
          onConfirm={() => {
            remove(null);
            void scheduled.removeScheduledTask(removed.id);
          }}
          onClose={() => remove(null)}
        />
      )}
    </>
  );
}

interface LocalScheduleRowProps {
  readonly task: ScheduledTask;
  readonly now: number;
  readonly selection: Selection;
  readonly showsHistory: boolean;
  readonly onHistory: (shown: boolean) => void;
  readonly onEdit: () => void;
  readonly onRemove: () => void;
}

function LocalScheduleRow(props: LocalScheduleRowProps) {
  const { task, now, selection, showsHistory, onHistory, onEdit, onRemove } = props;
  const { id, name, schedule, enabled, lastRuns, remoteOwner } = task;
  const t = useT();
  const { scheduled, capabilities } = useApp();
  const { localPlace } = capabilities;
  const runs = useLocalRuns(lastRuns);
  const [lastRun] = lastRuns;
  const [lastStatus] = useRunStatuses(lastRuns);
  const remove = { onClick: onRemove };
  /** Its server has told its jobs, and this row is shown: it has none of the task any more. */
  const isGoneThere = useStore(({ serverJobs }) =>
    Boolean(remoteOwner && serverJobs[remoteOwner.connectionId]?.jobs),
  );
  /** One that its server doesn't have would stay here for ever. */
  const isStranded = remoteOwner !== undefined && (remoteOwner.phase !== 'server' || isGoneThere);
  const runsHere = localPlace && !remoteOwner;
  const deeds = runsHere
    ? {
        toggle: scheduleCanFire(task, now)
          ? {
              on: enabled,
              onChange: (next: boolean) => void scheduled.toggleScheduledTask(id, next),
            }
          : undefined,
        run: { onClick: () => void scheduled.runScheduledNow(id) },
        edit: { onClick: onEdit },
        remove,
      }
    : { remove: localPlace && isStranded ? remove : undefined };
  return (
    <ScheduleRow
      id={id}
      name={name}
      place={remoteOwner && <OwnerBadge owner={remoteOwner} />}
      schedule={describeSchedule(t, schedule)}
      nextRun={remoteOwner ? t('scheduled.unified.transferred') : nextRunText(t, task, now)}
      lastRun={
        lastRun && lastStatus
          ? { text: runText(t, lastRun, lastStatus), failed: lastStatus === 'error' }
          : undefined
      }
      selection={runsHere ? selection : undefined}
      deeds={{ ...deeds, openChat: runs[0]?.openChat }}
      history={{ runs, shown: showsHistory, onShow: onHistory }}
    />
  );
}

function OwnerBadge({ owner }: { readonly owner: RemoteOwner }) {
  const t = useT();
  const server = useStore(({ remoteConnections }) =>
    remoteConnections.find(({ id }) => id === owner.connectionId),
  );
  return (
    <CompactPlaceBadge
      server={server ? serverDisplayName(t, server) : t('scheduled.unified.server')}
      serverIcon={serverKind(server ?? {})}
    />
  );
}

/** The chats of runs can be opened until the user deletes them. `timeZone` is that of the list. */
export function useLocalRuns(runs: readonly ScheduledRun[], timeZone?: string): readonly PastRun[] {
  const t = useT();
  const { chats } = useApp();
  const openable = useStore(state =>
    runs.map(({ chatId }) => (undeletedChat(state, chatId) ? chatId : '')).join(' '),
  ).split(' ');
  const statuses = useRunStatuses(runs);
  return runs.map((run, index) => {
    const { at, error } = run;
    const chatId = openable[index];
    return {
      key: `local_${at}_${index}`,
      text: [
        runText(t, run, statuses[index] ?? run.status, timeZone),
        error && errorMessageText(t, error),
      ]
        .filter(Boolean)
        .join(' · '),
      openChat: chatId ? { onClick: () => chats.selectChat(chatId) } : undefined,
    };
  });
}

type RunStatus = ScheduledRun['status'] | 'running' | 'awaiting';

/** A run whose task the agent took is as far as its chat. */
function useRunStatuses(runs: readonly ScheduledRun[]): readonly RunStatus[] {
  const statuses = useStore(state =>
    runs
      .map(({ status, chatId }) => {
        const chat = status === 'done' ? undeletedChat(state, chatId)?.status : undefined;
        return chat === 'running' || chat === 'awaiting' || chat === 'error' ? chat : status;
      })
      .join(' '),
  );
  return statuses.split(' ') as RunStatus[];
}

function runText(
  t: Translator,
  { at }: ScheduledRun,
  status: RunStatus,
  timeZone?: string,
): string {
  return `${formatRunTime(at, t.language, timeZone)} — ${t(`remote.jobs.run.${status}`)}`;
}
