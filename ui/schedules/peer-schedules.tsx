/** What the other computers that may be driven from here start by themselves, or have a server start. */
import { useState } from 'react';
import {
  EMPTY_PEER_SOURCE,
  type PeerJob,
  type PeerSource,
  peerJobs,
  peerTaskKey,
  peerTasks,
} from '../../src/application/computers/peer-source.ts';
import type { PeerSourceClient } from '../../src/application/computers/peer-sources.ts';
import {
  describeSchedule,
  nextRunText,
  scheduleCanFire,
} from '../../src/application/schedules/schedule-texts.ts';
import { serverJobKey } from '../../src/application/schedules/server-jobs.ts';
import { serverDisplayName, serverKind } from '../../src/application/servers/server-names.ts';
import { isDeviceReachable } from '../../src/domain/computers/peers.ts';
import type { RemoteDevice } from '../../src/domain/computers/remote-control.ts';
import type { ScheduledTask } from '../../src/domain/schedules/scheduled-tasks.ts';
import type { RemoteConnectionInfo } from '../../src/domain/servers/remote-connections.ts';
import { useHomeApp, useHomeStore } from '../app/app-context.tsx';
import { type Action, useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { usePeerViews } from '../computers/use-peer-views.ts';
import { CompactPlaceBadge } from '../frame/place-badge.tsx';
import { RemoveScheduleDialog } from './remove-schedule-dialog.tsx';
import { ScheduleRow } from './schedule-row.tsx';

interface Computer {
  readonly device: RemoteDevice;
  readonly source: PeerSource;
}

export function usePeerSchedules(): readonly Computer[] {
  const sources = useHomeStore(state => state.sources);
  return usePeerViews().map(({ device }) => ({
    device,
    source: sources[device.id] ?? EMPTY_PEER_SOURCE,
  }));
}

interface PeerSchedulesProps {
  readonly computers: readonly Computer[];
  readonly now: number;
}

export function PeerSchedules({ computers, now }: PeerSchedulesProps) {
  const home = useHomeApp();
  const action = useAction({ onError: text => home.toasts.toast(text, 'error') });
  return computers.flatMap(({ device, source }) => {
    const row = { device, now, action };
    return [
      ...peerTasks(source).map(task => (
        <PeerTaskRow key={peerTaskKey(device.id, task.id)} {...row} task={task} />
      )),
      ...peerJobs(source).map(entry => {
        const server = source.servers.find(({ id }) => id === entry.connectionId);
        const key = peerTaskKey(device.id, jobIdOf(entry));
        return <PeerJobRow key={key} {...row} entry={entry} server={server} />;
      }),
    ];
  });
}

function jobIdOf({ connectionId, job }: PeerJob): string {
  return serverJobKey(connectionId, job.id);
}

interface PeerTaskRowProps {
  readonly device: RemoteDevice;
  readonly task: ScheduledTask;
  readonly now: number;
  readonly action: Action;
}

function PeerTaskRow({ device, task, now, action }: PeerTaskRowProps) {
  const { id, schedule } = task;
  const t = useT();
  const withTasks = (change: (tasks: PeerSource['tasks']) => PeerSource['tasks']) => {
    return (source: PeerSource) => ({ ...source, tasks: change(source.tasks) });
  };
  return (
    <PeerRow
      device={device}
      id={id}
      entry={task}
      place={<CompactPlaceBadge computer={device} />}
      schedule={describeSchedule(t, schedule)}
      nextRun={nextRunText(t, task, now)}
      canFire={scheduleCanFire(task, now)}
      isThere
      action={action}
      enabling={enabled => ({
        change: withTasks(tasks => tasks.map(one => (one.id === id ? { ...one, enabled } : one))),
        act: ({ scheduled }) => scheduled.update(id, { enabled }),
      })}
      running={({ scheduled }) => scheduled.runNow(id)}
      removing={{
        change: withTasks(tasks => tasks.filter(one => one.id !== id)),
        act: ({ scheduled }) => scheduled.remove(id),
      }}
    />
  );
}

interface PeerJobRowProps {
  readonly device: RemoteDevice;
  readonly entry: PeerJob;
  /** As the other computer knows it. */
  readonly server: RemoteConnectionInfo | undefined;
  readonly now: number;
  readonly action: Action;
}

function PeerJobRow({ device, entry, server, now, action }: PeerJobRowProps) {
  const { connectionId, job } = entry;
  const { timezone, enabled, nextRunAt, revision } = job;
  const schedule = job.schedule ?? { kind: 'manual' };
  const t = useT();
  const isSame = (other: PeerJob) => jobIdOf(other) === jobIdOf(entry);
  const name = server ? serverDisplayName(t, server) : connectionId;
  const timing = { schedule, enabled, nextRunAt };
  return (
    <PeerRow
      device={device}
      id={jobIdOf(entry)}
      entry={job}
      place={
        <CompactPlaceBadge computer={device} server={name} serverIcon={serverKind(server ?? {})} />
      }
      schedule={job.schedule ? describeSchedule(t, schedule, timezone) : ''}
      nextRun={nextRunText(t, timing, now, timezone)}
      canFire={scheduleCanFire(timing, now)}
      isThere={server?.status === 'connected'}
      isRunning={job.activeRun !== null}
      action={action}
      enabling={next => ({
        change: source => ({
          ...source,
          jobs: source.jobs.map(one =>
            isSame(one) ? { connectionId, job: { ...one.job, enabled: next } } : one,
          ),
        }),
        act: ({ remote }) => remote.setJobEnabled(connectionId, job.id, revision, next),
      })}
      running={({ remote }) => remote.runJob(connectionId, job.id, revision)}
      removing={{
        change: source => ({ ...source, jobs: source.jobs.filter(one => !isSame(one)) }),
        act: ({ remote }) => remote.removeJob(connectionId, job.id, revision),
      }}
    />
  );
}

interface PeerChange {
  readonly change: (source: PeerSource) => PeerSource;
  readonly act: (computer: PeerSourceClient) => Promise<unknown>;
}

interface PeerRowProps {
  readonly device: RemoteDevice;
  readonly id: string;
  readonly entry: { readonly name: string; readonly enabled: boolean };
  readonly place: React.ReactNode;
  readonly schedule: string;
  readonly nextRun: string;
  readonly canFire: boolean;
  /** The place where it runs can be reached from the other computer. */
  readonly isThere: boolean;
  readonly isRunning?: boolean;
  readonly action: Action;
  readonly enabling: (enabled: boolean) => PeerChange;
  readonly running: PeerChange['act'];
  readonly removing: PeerChange;
}

function PeerRow(props: PeerRowProps) {
  const { device, id, entry, canFire, isThere, isRunning = false, action, ...row } = props;
  const { enabling, running, removing, ...texts } = row;
  const { name, enabled } = entry;
  const { scheduled, sources } = useHomeApp();
  const [isRemoving, setRemoving] = useState(false);
  const disabled = action.busy || !isThere || !isDeviceReachable(device);
  const make = ({ change, act }: PeerChange, intent: string) =>
    void action.run(() => scheduled.changePeerSchedule(device.id, id, change, act, intent));
  return (
    <>
      <ScheduleRow
        {...texts}
        id={peerTaskKey(device.id, id)}
        name={name}
        deeds={{
          toggle: canFire
            ? {
                on: enabled,
                disabled,
                onChange: next => make(enabling(next), `enabled: ${next}`),
              }
            : undefined,
          run: {
            disabled: disabled || isRunning,
            onClick: () => void action.run(async () => running(sources.client(device.id))),
          },
          remove: { disabled: disabled || isRunning, onClick: () => setRemoving(true) },
        }}
      />
      {isRemoving && (
        <RemoveScheduleDialog
          name={name}
          disabled={disabled || isRunning}
          onConfirm={() => {
            setRemoving(false);
            make(removing, 'remove');
          }}
          onClose={() => setRemoving(false)}
        />
      )}
    </>
  );
}
