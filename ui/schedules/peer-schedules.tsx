/** The scheduled tasks of the other computers that may be driven from here. */
import { useState } from 'react';
import { peerTaskKey } from '../../src/application/computers/peer-source.ts';
import {
  describeSchedule,
  nextRunText,
  scheduleCanFire,
} from '../../src/application/schedules/schedule-texts.ts';
import { isDeviceReachable } from '../../src/domain/computers/peers.ts';
import type { RemoteDevice } from '../../src/domain/computers/remote-control.ts';
import type { ScheduledTask } from '../../src/domain/schedules/scheduled-tasks.ts';
import { useHomeApp, useHomeStore } from '../app/app-context.tsx';
import { type Action, useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { usePeerViews } from '../computers/use-peer-views.ts';
import { CompactPlaceBadge } from '../frame/place-badge.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { ConfirmDialog } from '../kit/overlays/confirm-dialog.tsx';
import { Switch } from '../kit/switch.tsx';

export interface PeerSchedule {
  readonly device: RemoteDevice;
  readonly task: ScheduledTask;
}

export function usePeerSchedules(): readonly PeerSchedule[] {
  const sources = useHomeStore(state => state.sources);
  return usePeerViews().flatMap(({ device }) =>
    (sources[device.id]?.tasks ?? []).map(task => ({ device, task })),
  );
}

interface PeerSchedulesProps {
  readonly schedules: readonly PeerSchedule[];
  readonly now: number;
}

export function PeerSchedules({ schedules, now }: PeerSchedulesProps) {
  const home = useHomeApp();
  const action = useAction({ onError: text => home.toasts.toast(text, 'error') });
  return schedules.map(schedule => (
    <PeerScheduleRow
      key={peerTaskKey(schedule.device.id, schedule.task.id)}
      {...schedule}
      now={now}
      action={action}
    />
  ));
}

interface PeerScheduleRowProps extends PeerSchedule {
  readonly now: number;
  readonly action: Action;
}

function PeerScheduleRow({ device, task, now, action }: PeerScheduleRowProps) {
  const { id, name, schedule, enabled } = task;
  const t = useT();
  const { scheduled } = useHomeApp();
  const [isRemoving, setRemoving] = useState(false);
  const disabled = action.busy || !isDeviceReachable(device);
  return (
    <li
      data-task={peerTaskKey(device.id, id)}
      tabIndex={-1}
      aria-label={name}
      className="schedule-row"
    >
      {/* Only tasks of this computer are changed several at once. */}
      <span />
      <div className="schedule-row-main">
        <strong>
          {name} <CompactPlaceBadge computer={device} />
        </strong>
        <span>{describeSchedule(t, schedule)}</span>
        <span className="schedule-row-runs">
          {t('scheduled.nextRun')}: {nextRunText(t, task, now)}
        </span>
      </div>
      <div className="schedule-row-actions">
        {scheduleCanFire(task, now) && (
          <Switch
            className="schedule-row-switch"
            label={t('scheduled.enabled')}
            title={t('scheduled.enabled')}
            checked={enabled}
            disabled={disabled}
            onChange={next => void action.run(() => scheduled.togglePeerTask(device.id, id, next))}
          >
            {false}
          </Switch>
        )}
        <IconButton
          icon="play"
          size="sm"
          className="schedule-row-run"
          label={t('scheduled.runNow')}
          disabled={disabled}
          onClick={() => void action.run(() => scheduled.runPeerTaskNow(device.id, id))}
        />
        <IconButton
          icon="trash"
          size="sm"
          label={t('common.delete')}
          disabled={disabled}
          onClick={() => setRemoving(true)}
        />
      </div>
      <ConfirmDialog
        open={isRemoving}
        title={t('common.delete')}
        confirmLabel={t('common.delete')}
        confirmIcon="trash"
        disabled={disabled}
        onConfirm={() => {
          setRemoving(false);
          void action.run(() => scheduled.removePeerTask(device.id, id));
        }}
        onCancel={() => setRemoving(false)}
      >
        {t('scheduled.removeText', { name })}
      </ConfirmDialog>
    </li>
  );
}
