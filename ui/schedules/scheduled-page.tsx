/** The tasks that start by themselves: when they run, how that went, and what can be changed. */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { tasksWithoutJob } from '../../src/application/schedules/server-jobs.ts';
import type { EditableJob } from '../../src/application/schedules/server-schedules-controller.ts';
import type { ScheduledTask } from '../../src/domain/schedules/scheduled-tasks.ts';
import { useApp, useCapabilities, useStore } from '../app/app-context.tsx';
import { useNow } from '../app/use-now.ts';
import { useT } from '../app/use-t.ts';
import { useSelection } from '../bulk/use-selection.ts';
import { Button } from '../kit/button.tsx';
import { classNames } from '../kit/class-names.ts';
import { EmptyState } from '../kit/empty-state.tsx';
import { Page } from '../kit/page.tsx';
import { NewScheduleDialog } from './editor/new-schedule-dialog.tsx';
import { ScheduleEditorDialog } from './editor/schedule-editor-dialog.tsx';
import { LocalSchedules } from './local-schedules.tsx';
import { PeerSchedules, usePeerSchedules } from './peer-schedules.tsx';
import { ServerSchedules } from './server-schedules.tsx';
import { useScheduledBulkActions } from './use-scheduled-bulk-actions.tsx';
import { useServerJobs } from './use-server-jobs.ts';
import './scheduled-page.css';

const CLOCK_MS = 20_000;

export default function ScheduledPage() {
  const t = useT();
  const now = useNow(CLOCK_MS);
  const { localPlace } = useCapabilities();
  const servers = useServerJobs();
  const jobs = servers.flatMap(({ known }) => known.jobs ?? []);
  const tasks = tasksWithoutJob(
    useStore(state => state.scheduledTasks),
    jobs,
  );
  const computers = usePeerSchedules();
  const [edited, edit] = useState<ScheduledTask | EditableJob | 'new' | null>(null);
  const selection = useSelection(
    localPlace ? tasks.filter(({ remoteOwner }) => !remoteOwner).map(({ id }) => id) : [],
  );
  const bulk = useScheduledBulkActions(selection, tasks, now);
  const list = useRef<HTMLUListElement>(null);
  useDestination(list);

  const hasPeerRows = computers.some(({ source }) => source.tasks.length + source.jobs.length > 0);
  const hasRows = tasks.length > 0 || jobs.length > 0 || hasPeerRows;
  /** A server that can be asked may still have some. */
  const isWaiting = servers.some(
    ({ connection, known }) => connection.status === 'connected' && known.jobs === null,
  );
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
      {!hasRows && !isWaiting && (
        <EmptyState
          icon="clock"
          iconSize={24}
          title={t('scheduled.empty')}
          hint={t('scheduled.emptyHint')}
        />
      )}
      <ul
        ref={list}
        className={classNames('scheduled-list', selection.selecting && 'is-selecting')}
      >
        <LocalSchedules tasks={tasks} now={now} selection={selection} onEdit={edit} />
        <PeerSchedules computers={computers} now={now} />
        {servers.map(server => (
          <ServerSchedules key={server.connection.id} {...server} now={now} onEdit={edit} />
        ))}
      </ul>
      {bulk.element}
      {edited === 'new' && <NewScheduleDialog onClose={() => edit(null)} />}
      {edited && edited !== 'new' && (
        <ScheduleEditorDialog
          {...('task' in edited ? edited : { task: edited })}
          onClose={() => edit(null)}
        />
      )}
    </Page>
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
