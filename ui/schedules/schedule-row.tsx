import type { MouseEvent } from 'react';
import { undeletedChat } from '../../src/application/chats/stored-chats.ts';
import {
  describeSchedule,
  formatRunTime,
  nextRunText,
  scheduleCanFire,
} from '../../src/application/schedules/schedule-texts.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import type { Translator } from '../../src/application/texts/translator.ts';
import type { ScheduledRun, ScheduledTask } from '../../src/domain/schedules/scheduled-tasks.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { BulkCheckbox } from '../bulk/bulk-checkbox.tsx';
import type { Selection } from '../bulk/use-selection.ts';
import { Button } from '../kit/button.tsx';
import { classNames } from '../kit/class-names.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { Switch } from '../kit/switch.tsx';
import './schedule-row.css';

interface ScheduleRowProps {
  readonly task: ScheduledTask;
  readonly now: number;
  readonly selection: Selection;
  readonly showsHistory: boolean;
  readonly onHistory: (shown: boolean) => void;
  readonly onEdit: () => void;
  readonly onRemove: () => void;
}

export function ScheduleRow(props: ScheduleRowProps) {
  const { task, now, selection, showsHistory } = props;
  const { id, name, schedule, lastRuns } = task;
  const t = useT();
  const lastRun = lastRuns[0];
  const isSelected = selection.has(id);
  const press = ({ shiftKey }: MouseEvent) => {
    if (selection.selecting && !task.remoteOwner) selection.toggle(id, shiftKey);
  };
  return (
    <li
      data-task={id}
      tabIndex={-1}
      aria-label={name}
      className={classNames('schedule-row', isSelected && 'is-selected')}
    >
      {task.remoteOwner ? (
        <span />
      ) : (
        <BulkCheckbox
          state={isSelected ? 'true' : 'false'}
          label={t('bulk.selectRow', { title: name })}
          onToggle={shift => selection.toggle(id, shift)}
        />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the box beside it is for the keys */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: likewise */}
      <div className="schedule-row-main" onClick={press}>
        <strong>{name}</strong>
        <span>{describeSchedule(t, schedule)}</span>
        <span className="schedule-row-runs">
          <span>
            {t('scheduled.nextRun')}:{' '}
            {task.remoteOwner ? t('scheduled.unified.transferred') : nextRunText(t, task, now)}
          </span>
          {lastRun && (
            <span className={classNames(lastRun.status === 'error' && 'is-failed')}>
              {t('scheduled.lastRun')}: {runText(t, lastRun)}
            </span>
          )}
        </span>
      </div>
      <ScheduleRowActions {...props} />
      {showsHistory && <ScheduleRunHistory runs={lastRuns} />}
    </li>
  );
}

function ScheduleRowActions(props: ScheduleRowProps) {
  const { task, now, showsHistory, onHistory, onEdit, onRemove } = props;
  const { id, enabled, lastRuns } = task;
  const t = useT();
  const { scheduled } = useApp();
  const openChat = useChatOpener(lastRuns[0]);
  /** The server decides on it; here it can only be taken off the list. */
  const isHandedOver = task.remoteOwner !== undefined;
  return (
    <div className="schedule-row-actions">
      {!isHandedOver && scheduleCanFire(task, now) && (
        <Switch
          className="schedule-row-switch"
          label={t('scheduled.enabled')}
          title={t('scheduled.enabled')}
          checked={enabled}
          onChange={next => void scheduled.toggleScheduledTask(id, next)}
        >
          {/* The row says in words how things stand. */}
          {false}
        </Switch>
      )}
      {!isHandedOver && (
        <>
          <IconButton
            icon="play"
            size="sm"
            className="schedule-row-run"
            label={t('scheduled.runNow')}
            onClick={() => void scheduled.runScheduledNow(id)}
          />
          <IconButton icon="pencil" size="sm" label={t('scheduled.edit')} onClick={onEdit} />
        </>
      )}
      {openChat && (
        <IconButton icon="bot" size="sm" label={t('scheduled.openChat')} onClick={openChat} />
      )}
      {lastRuns.length > 0 && (
        <IconButton
          icon="clock"
          size="sm"
          className="schedule-row-history"
          label={t('scheduled.unified.history')}
          aria-expanded={showsHistory}
          onClick={() => onHistory(!showsHistory)}
        />
      )}
      <IconButton icon="trash" size="sm" label={t('common.delete')} onClick={onRemove} />
    </div>
  );
}

function ScheduleRunHistory({ runs }: { readonly runs: readonly ScheduledRun[] }) {
  const t = useT();
  return (
    <ul className="schedule-history" aria-label={t('scheduled.unified.history')}>
      {runs.map((run, index) => (
        <PastRun key={`${run.at}_${index}`} run={run} />
      ))}
    </ul>
  );
}

function PastRun({ run }: { readonly run: ScheduledRun }) {
  const t = useT();
  const openChat = useChatOpener(run);
  return (
    <li>
      <span>
        {runText(t, run)}
        {run.error && ` · ${errorMessageText(t, run.error)}`}
      </span>
      {openChat && (
        <Button size="sm" variant="text" onClick={openChat}>
          {t('scheduled.openChat')}
        </Button>
      )}
    </li>
  );
}

/** Undefined for a run without a chat, and once the user has deleted that. */
function useChatOpener(run: ScheduledRun | undefined): (() => void) | undefined {
  const { chats } = useApp();
  const chatId = useStore(state => undeletedChat(state, run?.chatId ?? null)?.id);
  return chatId === undefined ? undefined : () => chats.selectChat(chatId);
}

function runText(t: Translator, { at, status }: ScheduledRun): string {
  return `${formatRunTime(at, t.language)} — ${t(`remote.jobs.run.${status}`)}`;
}
