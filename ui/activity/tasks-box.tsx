import { useState } from 'react';
import { elapsedTime, type ShellTask } from '../../src/application/activity/shell-tasks.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { usePeerChat } from '../computers/peer-chat-context.ts';
import { Icon } from '../kit/icon.tsx';
import { ActivityMark } from './activity-mark.tsx';
import { SideBox, SideRow, StopButton } from './side-box.tsx';
import './tasks-box.css';

interface TasksBoxProps {
  readonly chatId: string;
  readonly tasks: readonly ShellTask[];
  readonly now: number;
}

/** The commands that run, and folded under them those that have ended, the latest first. */
export function TasksBox({ chatId, tasks, now }: TasksBoxProps) {
  const t = useT();
  const [showsFinished, setShowsFinished] = useState(false);
  const running = tasks.filter(({ status }) => status === 'running');
  const finished = tasks
    .filter(({ status }) => status !== 'running')
    .toSorted((one, other) => endOf(other) - endOf(one));
  return (
    <SideBox title={t('activity.tasks')}>
      {running.map(task => (
        <TaskRow key={task.id} {...{ chatId, task, now }} />
      ))}
      {finished.length > 0 && (
        <div className="side-row">
          <button
            type="button"
            className="side-row-main"
            aria-expanded={showsFinished}
            onClick={() => setShowsFinished(!showsFinished)}
          >
            <span className="side-row-icon">
              <Icon name="check" size={14} />
            </span>
            <span className="side-row-title tasks-box-finished">
              {t('activity.finished', { count: finished.length })}
            </span>
            <Icon name="chevronDown" size={14} className="side-box-caret" />
          </button>
        </div>
      )}
      {showsFinished && finished.map(task => <TaskRow key={task.id} {...{ chatId, task, now }} />)}
    </SideBox>
  );
}

interface TaskRowProps {
  readonly chatId: string;
  readonly task: ShellTask;
  readonly now: number;
}

function TaskRow({ chatId, task, now }: TaskRowProps) {
  const { chats } = useApp();
  const { id, title, status } = task;
  return (
    <SideRow
      icon={<Icon name="terminal" size={14} />}
      title={title}
      mark={(status === 'error' || status === 'stopped') && <ActivityMark status={status} />}
      elapsed={elapsedTime(task, now)}
      onOpen={() => chats.openActivity({ kind: 'task', id })}
      stop={<StopTask chatId={chatId} task={task} />}
    />
  );
}

/** Nothing once the command has ended. */
export function StopTask({ chatId, task }: Omit<TaskRowProps, 'now'>) {
  const t = useT();
  const { chats } = useApp();
  const peer = usePeerChat();
  if (task.status !== 'running' || peer) return null;
  return (
    <StopButton
      label={t(task.agentId === null ? 'activity.stopTaskHint' : 'activity.stopTask')}
      onStop={() => void chats.stopActivity(chatId, task.id)}
    />
  );
}

function endOf({ endedAt, startedAt }: ShellTask): number {
  return endedAt ?? startedAt;
}
