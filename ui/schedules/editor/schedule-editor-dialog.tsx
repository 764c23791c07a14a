/** Creates a task that starts by itself, or changes one. */
import { type FormEvent, useId, useState } from 'react';
import {
  type CloudBudgetFields,
  cloudBudgetOf,
} from '../../../src/application/schedules/cloud-budget.ts';
import {
  SCHEDULE_PROBLEM_TEXTS,
  type ScheduleFields,
  scheduleFieldsOf,
  scheduleFromFields,
  scheduleProblem,
} from '../../../src/application/schedules/schedule-form.ts';
import { ownTimezone, timezoneOptions } from '../../../src/application/schedules/timezones.ts';
import { runsLocally } from '../../../src/application/tasks/task-places.ts';
import { modelUsableByAgent } from '../../../src/domain/models/model-choice.ts';
import {
  SCHEDULED_NAME_MAX,
  type ScheduledTask,
} from '../../../src/domain/schedules/scheduled-tasks.ts';
import type { RemoteJobView } from '../../../src/domain/servers/server-jobs.ts';
import { useApp } from '../../app/app-context.tsx';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { useDelayedFlag } from '../../kit/loading-box.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { Select } from '../../kit/select.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { useMissingLevels } from '../../tasks/use-missing-levels.ts';
import { CloudBudgetInputs } from './cloud-budget-inputs.tsx';
import { ScheduleSettingsForm } from './schedule-settings-form.tsx';
import { ScheduleWhenFields } from './schedule-when-fields.tsx';
import { ServerNotes } from './server-notes.tsx';
import { useDraftSettings } from './use-draft-settings.ts';
import { useJobSaving } from './use-job-saving.ts';
import { type ScheduleComputers, useSchedulePlaces } from './use-schedule-places.ts';
import './schedule-editor-dialog.css';

/** What a draft takes along to another computer. */
export interface ScheduleDraft {
  readonly name: string;
  readonly prompt: string;
  readonly fields: ScheduleFields;
}

interface ScheduleEditorDialogProps {
  /** As it was when the dialog was opened; absent: a new one. */
  readonly task: ScheduledTask | undefined;
  /** The task is this job of a server. */
  readonly job?: RemoteJobView | undefined;
  readonly draft?: ScheduleDraft | undefined;
  /** To which a new one can be moved with what the user has written. */
  readonly computers?: (draft: ScheduleDraft) => ScheduleComputers | undefined;
  /** The computer can't take it now. */
  readonly unavailable?: boolean;
  /** Another computer is about to take the draft as it is. */
  readonly moving?: boolean;
  readonly onSaved?: () => void;
  readonly onClose: () => void;
}

export function ScheduleEditorDialog(props: ScheduleEditorDialogProps) {
  const { task, job, draft, computers, unavailable = false, moving = false } = props;
  const { onSaved, onClose } = props;
  const t = useT();
  const { scheduled, capabilities } = useApp();
  const now = useNow();
  const formId = useId();
  const [name, setName] = useState(task?.name ?? draft?.name ?? '');
  const [prompt, setPrompt] = useState(task?.prompt ?? draft?.prompt ?? '');
  const [fields, setFields] = useState(() => draft?.fields ?? scheduleFieldsOf(task?.schedule));
  const [timezone, setTimezone] = useState(job?.timezone ?? ownTimezone());
  const [budget, setBudget] = useState<CloudBudgetFields>({ run: undefined, day: undefined });
  const [busy, setBusy] = useState(false);
  const { settings, model, server, onPlace, onPrepared, ...changes } = useDraftSettings(
    task,
    draft !== undefined,
  );
  const saving = useJobSaving(job, onPrepared);
  const places = useSchedulePlaces(settings, computers?.({ name, prompt, fields }), onPlace);
  const onServer = !runsLocally(settings.executionTarget);
  const cloudBudget = server.connection?.kind === 'cloud' ? cloudBudgetOf(budget) : undefined;
  const missing = useMissingLevels(true).get(settings.isolation);

  const schedule = scheduleFromFields(fields, task?.schedule);
  // One that has run already can still get another name, but no server would take it.
  const isKept = schedule === task?.schedule && (job !== undefined || !onServer);
  const isPast = schedule.kind === 'once' && !isKept && !saving.isSent && schedule.at <= now;
  const problem = scheduleProblem({
    name,
    prompt,
    schedule,
    modelUsable: model ? modelUsableByAgent(model) : null,
    isUnplaced: !onServer && !capabilities.localPlace,
    server: onServer ? server.readiness(settings) : undefined,
    cloudBudget,
  });
  const isSlow = useDelayedFlag(problem === 'catalogLoading');
  const canChoosePlace = places.options.some(({ disabled }) => !disabled);
  const problemText =
    problem === 'noPlace' && canChoosePlace
      ? 'scheduled.choosePlace'
      : problem && (problem !== 'catalogLoading' || isSlow) && SCHEDULE_PROBLEM_TEXTS[problem];
  const canSave = !problem && !isPast && !busy && !unavailable && !moving;

  const close = () => {
    if (!busy) onClose();
  };
  const save = async (event: FormEvent) => {
    // The dialogs of the agent's settings have forms of their own, which are heard here too.
    if (event.target !== event.currentTarget) return;
    event.preventDefault();
    if (!canSave) return;
    setBusy(true);
    // Whoever has paused the task meanwhile doesn't want it to go on.
    const { enabled = true } = (task && scheduled.byId(task.id)) ?? task ?? {};
    const input = { name: name.trim(), prompt: prompt.trim(), schedule, settings, enabled };
    const isSaved = server.connection
      ? await saving.save(server.connection, {
          ...input,
          // The moment of a single run was chosen by the clock of this computer.
          timezone: schedule.kind === 'once' && !isKept ? ownTimezone() : timezone,
          ...(model && { reasoningEffort: settings.reasoningEffort }),
          localTaskId: task?.id,
          ...(cloudBudget && { cloudBudget }),
        })
      : await scheduled.saveScheduledTask(input, task?.id);
    if (!isSaved) return setBusy(false);
    onSaved?.();
    onClose();
  };

  return (
    <Dialog
      open
      size="lg"
      title={t(task ? 'scheduled.edit' : 'scheduled.new')}
      onClose={close}
      footer={
        <>
          {problemText && (
            <p className="schedule-editor-problem" role="status">
              {t(problemText)}
            </p>
          )}
          <Button disabled={busy} onClick={close}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" type="submit" form={formId} busy={busy} disabled={!canSave}>
            {t(task ? 'common.save' : 'scheduled.create')}
          </Button>
        </>
      }
    >
      <form id={formId} noValidate onSubmit={save}>
        <fieldset className="schedule-editor" disabled={busy || moving || saving.isSent}>
          {saving.error && (
            <Callout tone="warn">
              {saving.error} {saving.isSent && t('scheduled.unified.retryCreation')}
            </Callout>
          )}
          {unavailable && (
            <Callout tone="warn">{t('peers.error.remote-control-peer-offline')}</Callout>
          )}
          {onServer && (
            <ServerNotes server={server} settings={settings} isHandedOver={Boolean(task && !job)} />
          )}
          <TextField
            label={t('scheduled.name')}
            placeholder={t('scheduled.namePlaceholder')}
            maxLength={SCHEDULED_NAME_MAX}
            value={name}
            data-autofocus=""
            onChange={event => setName(event.target.value)}
          />
          <ScheduleSettingsForm
            settings={settings}
            {...changes}
            server={server}
            places={job ? null : places}
            prompt={prompt}
            onPrompt={setPrompt}
          />
          {settings.approvals !== 'auto' && (
            <Callout tone="warn">{t('scheduled.approvalsWarn')}</Callout>
          )}
          {!onServer && capabilities.localPlace && missing && (
            <Callout tone="warn">{missing}</Callout>
          )}
          {onServer && schedule.kind !== 'once' && schedule.kind !== 'manual' && (
            <div>
              <Select
                label={t('remote.jobs.timezone')}
                visibleLabel
                options={timezoneOptions(timezone)}
                value={timezone}
                onChange={setTimezone}
              />
            </div>
          )}
          {cloudBudget !== undefined && <CloudBudgetInputs budget={budget} onChange={setBudget} />}
          <ScheduleWhenFields
            fields={fields}
            onChange={setFields}
            schedule={schedule}
            isPast={isPast}
            now={now}
            serverTimezone={onServer ? timezone : undefined}
          />
        </fieldset>
      </form>
    </Dialog>
  );
}
