/** The tasks that start by themselves: when they run, how that went, and what can be changed. */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import type { ScheduledTask } from '../../src/domain/schedules/scheduled-tasks.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useNow } from '../app/use-now.ts';
import { useT } from '../app/use-t.ts';
import { useSelection } from '../bulk/use-selection.ts';
import { Button } from '../kit/button.tsx';
import { classNames } from '../kit/class-names.ts';
import { EmptyState } from '../kit/empty-state.tsx';
import { ConfirmDialog } from '../kit/overlays/confirm-dialog.tsx';
import { Page } from '../kit/page.tsx';
import { NewScheduleDialog } from './editor/new-schedule-dialog.tsx';
import { ScheduleEditorDialog } from './editor/schedule-editor-dialog.tsx';
import { PeerSchedules, usePeerSchedules } from './peer-schedules.tsx';
import { ScheduleRow } from './schedule-row.tsx';
import { ServerSchedules } from './server-schedules.tsx';
import { useScheduledBulkActions } from './use-scheduled-bulk-actions.tsx';
import { useServerJobs } from './use-server-jobs.ts';
import './scheduled-page.css';

const CLOCK_MS = 20_000;

export default function ScheduledPage() {
  const t = useT();
  const now = useNow(CLOCK_MS);
  const { servers, refresh } = useServerJobs();
  const jobs = servers.flatMap(({ known }) => known.jobs);
  const handedOver = new Set(jobs.map(({ localTaskId }) => localTaskId));
  const tasks = useStore(state => state.scheduledTasks).filter(
    ({ id, remoteOwner }) => remoteOwner?.phase !== 'revoked' && !handedOver.has(id),
  );
  const peerSchedules = usePeerSchedules();
  const [edited, edit] = useState<ScheduledTask | 'new' | null>(null);
  const [removed, remove] = useState<ScheduledTask | null>(null);
  const [historyOf, showHistoryOf] = useState<string | null>(null);
  const selection = useSelection(
    tasks.filter(({ remoteOwner }) => !remoteOwner).map(({ id }) => id),
  );
  const bulk = useScheduledBulkActions(selection, tasks, now);
  const list = useRef<HTMLUListElement>(null);
  useDestination(list);

  return (
    <Page
      title={t('scheduled.title')}
      actions={
        <Button variant="primary" icon="plus" onClick={() => edit('new')}>
          {t('scheduled.new')}
        </Button>
      }
    >
      <p className="scheduled-intro">{t('scheduled.subtitle')}</p>
      {tasks.length + peerSchedules.length + jobs.length === 0 ? (
        <EmptyState
          icon="clock"
          iconSize={24}
          title={t('scheduled.empty')}
          hint={t('scheduled.emptyHint')}
        />
      ) : (
        <ul
          ref={list}
          className={classNames('scheduled-list', selection.selecting && 'is-selecting')}
        >
          {tasks.map(task => (
            <ScheduleRow
              key={task.id}
              task={task}
              now={now}
              selection={selection}
              showsHistory={task.id === historyOf}
              onHistory={shown => showHistoryOf(shown ? task.id : null)}
              onEdit={() => edit(task)}
              onRemove={() => remove(task)}
            />
          ))}
          <PeerSchedules schedules={peerSchedules} now={now} />
          {servers.map(server => (
            <ServerSchedules key={server.connection.id} {...server} now={now} onChanged={refresh} />
          ))}
        </ul>
      )}
      {bulk.element}
      {edited === 'new' && <NewScheduleDialog onClose={() => edit(null)} />}
      {edited && edited !== 'new' && (
        <ScheduleEditorDialog task={edited} onClose={() => edit(null)} />
      )}
      {removed && <RemoveScheduleDialog task={removed} onClose={() => remove(null)} />}
    </Page>
  );
}

interface RemoveScheduleDialogProps {
  readonly task: ScheduledTask;
  readonly onClose: () => void;
}

function RemoveScheduleDialog({ task: { id, name }, onClose }: RemoveScheduleDialogProps) {
  const t = useT();
  const { scheduled } = useApp();
  return (
    <ConfirmDialog
      open
      title={t('common.delete')}
      confirmLabel={t('common.delete')}
      confirmIcon="trash"
      onConfirm={() => {
        onClose();
        void scheduled.removeScheduledTask(id);
      }}
      onCancel={onClose}
    >
      {t('scheduled.removeText', { name })}
    </ConfirmDialog>
  );
}

/** Brings the task into view that was looked for elsewhere. It may have gone by now. */
function useDestination(list: RefObject<HTMLElement | null>): void {
  const app = useApp();
  const destination = useStore(({ ui }) => ui.destination);
  useLayoutEffect(() => {
    if (destination === null) return;
    const row = list.current?.querySelector<HTMLElement>(
      `[data-task="${CSS.escape(destination)}"]`,
    );
    row?.focus({ preventScroll: true });
    row?.scrollIntoView({ block: 'center' });
    app.destinationShown(destination);
  }, [app, list, destination]);
}
