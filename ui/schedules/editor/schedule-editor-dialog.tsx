/** Creates a task that starts by itself, or changes one. */
import { type FormEvent, type ReactNode, useId, useState } from 'react';
import {
  SCHEDULE_PROBLEM_TEXTS,
  type ScheduleFields,
  scheduleFieldsOf,
  scheduleFromFields,
  scheduleProblem,
} from '../../../src/application/schedules/schedule-form.ts';
import { modelUsableByAgent } from '../../../src/domain/models/model-choice.ts';
import {
  SCHEDULED_NAME_MAX,
  type ScheduledTask,
} from '../../../src/domain/schedules/scheduled-tasks.ts';
import { useApp } from '../../app/app-context.tsx';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { useMissingLevels } from '../../tasks/use-missing-levels.ts';
import { ScheduleSettingsForm } from './schedule-settings-form.tsx';
import { ScheduleWhenFields } from './schedule-when-fields.tsx';
import { useDraftSettings } from './use-draft-settings.ts';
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
  readonly draft?: ScheduleDraft | undefined;
  /** Lets the user choose the computer for a new one. */
  readonly computerChoice?: (draft: ScheduleDraft) => ReactNode;
  /** The computer can't take it now. */
  readonly unavailable?: boolean;
  /** Another computer is about to take the draft as it is. */
  readonly moving?: boolean;
  readonly onSaved?: () => void;
  readonly onClose: () => void;
}

export function ScheduleEditorDialog(props: ScheduleEditorDialogProps) {
  const { task, draft, computerChoice, unavailable = false, moving = false } = props;
  const { onSaved, onClose } = props;
  const t = useT();
  const { scheduled } = useApp();
  const now = useNow();
  const formId = useId();
  const [name, setName] = useState(task?.name ?? draft?.name ?? '');
  const [prompt, setPrompt] = useState(task?.prompt ?? draft?.prompt ?? '');
  const [fields, setFields] = useState(() => draft?.fields ?? scheduleFieldsOf(task?.schedule));
  const [busy, setBusy] = useState(false);
  const { settings, model, ...changes } = useDraftSettings(task);
  const missing = useMissingLevels(true).get(settings.isolation);

  const schedule = scheduleFromFields(fields, task?.schedule);
  // One that has run already can still get another name.
  const isPast = schedule.kind === 'once' && schedule !== task?.schedule && schedule.at <= now;
  const modelUsable = model ? modelUsableByAgent(model) : null;
  const problem = scheduleProblem({ name, prompt, schedule, modelUsable });
  const problemText = problem && SCHEDULE_PROBLEM_TEXTS[problem];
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
    if (!(await scheduled.saveScheduledTask(input, task?.id))) return setBusy(false);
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
        <fieldset className="schedule-editor" disabled={busy || moving}>
          {unavailable && (
            <Callout tone="warn">{t('peers.error.remote-control-peer-offline')}</Callout>
          )}
          {computerChoice?.({ name, prompt, fields })}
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
            prompt={prompt}
            onPrompt={setPrompt}
          />
          {settings.approvals !== 'auto' && (
            <Callout tone="warn">{t('scheduled.approvalsWarn')}</Callout>
          )}
          {missing && <Callout tone="warn">{missing}</Callout>}
          <ScheduleWhenFields
            fields={fields}
            onChange={setFields}
            schedule={schedule}
            isPast={isPast}
            now={now}
          />
        </fieldset>
      </form>
    </Dialog>
  );
}
