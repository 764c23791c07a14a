/** A task that starts by itself, wherever it runs: when that is, how it went, and what can be done. */
import type { MouseEvent, ReactNode } from 'react';
import { useT } from '../app/use-t.ts';
import { BulkCheckbox } from '../bulk/bulk-checkbox.tsx';
import type { Selection } from '../bulk/use-selection.ts';
import { Button } from '../kit/button.tsx';
import { classNames } from '../kit/class-names.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { Switch } from '../kit/switch.tsx';
import './schedule-row.css';

interface Deed {
  readonly disabled?: boolean;
  readonly onClick: () => void;
}

/** Only what is given is offered. */
export interface ScheduleDeeds {
  readonly reconnect?: Deed | undefined;
  /** Goes on with a hand-over that broke off. */
  readonly resume?: Deed | undefined;
  readonly toggle?:
    | {
        readonly on: boolean;
        readonly disabled?: boolean;
        readonly onChange: (on: boolean) => void;
      }
    | undefined;
  readonly run?: Deed | undefined;
  readonly edit?: (Deed & { readonly busy?: boolean }) | undefined;
  readonly openChat?: Deed | undefined;
  readonly remove?: Deed | undefined;
}

export interface PastRun {
  readonly key: string;
  readonly text: string;
  readonly openChat?: Deed | undefined;
}

interface ScheduleRowProps {
  /** By which a search finds the row. */
  readonly id: string;
  readonly name: string;
  /** Absent: it runs on this computer. */
  readonly place?: ReactNode;
  readonly schedule: string;
  readonly nextRun: string;
  readonly lastRun?: { readonly text: string; readonly failed: boolean } | undefined;
  /** Only tasks of this computer are changed several at once. */
  readonly selection?: Selection | undefined;
  readonly deeds: ScheduleDeeds;
  readonly history?: ScheduleHistory | undefined;
}

interface ScheduleHistory {
  readonly runs: readonly PastRun[];
  readonly shown: boolean;
  readonly onShow: (shown: boolean) => void;
}

export function ScheduleRow(props: ScheduleRowProps) {
  const { id, name, place, schedule, nextRun, lastRun, selection, deeds, history } = props;
  const t = useT();
  const isSelected = selection?.has(id) ?? false;
  const press = ({ shiftKey }: MouseEvent) => {
    if (selection?.selecting) selection.toggle(id, shiftKey);
  };
  const past = history && history.runs.length > 0 ? history : undefined;
  return (
    <li
      data-task={id}
      tabIndex={-1}
      aria-label={name}
      className={classNames('schedule-row', isSelected && 'is-selected')}
    >
      {selection ? (
        <BulkCheckbox
          state={isSelected ? 'true' : 'false'}
          label={t('bulk.selectRow', { title: name })}
          onToggle={shift => selection.toggle(id, shift)}
        />
      ) : (
        <span />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the box beside it is for the keys */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: likewise */}
      <div className="schedule-row-main" onClick={press}>
        <strong>
          {name} {place}
        </strong>
        <span>{schedule}</span>
        <span className="schedule-row-runs">
          <span>
            {t('scheduled.nextRun')}: {nextRun}
          </span>
          {lastRun && (
            <span className={classNames(lastRun.failed && 'is-failed')}>
              {t('scheduled.lastRun')}: {lastRun.text}
            </span>
          )}
        </span>
        <Repairs {...deeds} />
      </div>
      <ScheduleRowActions deeds={deeds} history={past} />
      {past?.shown && <ScheduleRunHistory runs={past.runs} />}
    </li>
  );
}

/** What has to be done before anything else goes on. */
function Repairs({ reconnect, resume }: ScheduleDeeds) {
  const t = useT();
  if (!reconnect && !resume) return null;
  return (
    <span className="schedule-row-repairs">
      {reconnect && (
        <Button size="sm" icon="plug" {...reconnect}>
          {t('remote.reconnect')}
        </Button>
      )}
      {resume && (
        <Button size="sm" {...resume}>
          {t('remote.jobs.resumeHandoff')}
        </Button>
      )}
    </span>
  );
}

interface ScheduleRowActionsProps {
  readonly deeds: ScheduleDeeds;
  readonly history: ScheduleHistory | undefined;
}

function ScheduleRowActions({ deeds, history }: ScheduleRowActionsProps) {
  const { toggle, run, edit, openChat, remove } = deeds;
  const t = useT();
  return (
    <div className="schedule-row-actions">
      {toggle && (
        <Switch
          className="schedule-row-switch"
          label={t('scheduled.enabled')}
          title={t('scheduled.enabled')}
          checked={toggle.on}
          disabled={toggle.disabled ?? false}
          onChange={toggle.onChange}
        >
          {/* The row says in words how things stand. */}
          {false}
        </Switch>
      )}
      {run && (
        <IconButton
          icon="play"
          size="sm"
          className="schedule-row-run"
          label={t('scheduled.runNow')}
          {...run}
        />
      )}
      {edit && (
        <IconButton
          icon="pencil"
          size="sm"
          className="schedule-row-edit"
          label={t('scheduled.edit')}
          disabled={edit.disabled}
          aria-busy={edit.busy}
          onClick={edit.onClick}
        />
      )}
      {openChat && (
        <IconButton
          icon="bot"
          size="sm"
          className="schedule-row-chat"
          label={t('scheduled.openChat')}
          {...openChat}
        />
      )}
      {history && (
        <IconButton
          icon="clock"
          size="sm"
          className="schedule-row-history"
          label={t('scheduled.unified.history')}
          aria-expanded={history.shown}
          onClick={() => history.onShow(!history.shown)}
        />
      )}
      {remove && (
        <IconButton
          icon="trash"
          size="sm"
          className="schedule-row-remove"
          label={t('common.delete')}
          {...remove}
        />
      )}
    </div>
  );
}

function ScheduleRunHistory({ runs }: { readonly runs: readonly PastRun[] }) {
  const t = useT();
  return (
    <ul className="schedule-history" aria-label={t('scheduled.unified.history')}>
      {runs.map(({ key, text, openChat }) => (
        <li key={key}>
          <span>{text}</span>
          {openChat && (
            <Button size="sm" variant="text" {...openChat}>
              {t('scheduled.openChat')}
            </Button>
          )}
        </li>
      ))}
    </ul>
  );
}
