/** What the agent shall do, amid the same chips as a message: where, with what, and what it may do. */
import { useId } from 'react';
import type { ComposerPopover } from '../../../src/application/app/ui-state.ts';
import { composerProject } from '../../../src/application/composer/composer-project.ts';
import { placeChip } from '../../../src/application/composer/place-chip.ts';
import { SCHEDULED_PROMPT_MAX } from '../../../src/domain/schedules/scheduled-tasks.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { ComposerTray } from '../../composer/composer-tray.tsx';
import { ModelChip } from '../../composer/model-chip.tsx';
import { TaskSettingsChips } from '../../composer/task-settings-chips.tsx';
import { TaskSettingsPopovers } from '../../composer/task-settings-popovers.tsx';
import { usePopoverAnchors } from '../../composer/use-popover-anchors.ts';
import { ProjectPicker } from '../../projects/project-picker.tsx';
import { ScheduledAgentSettings } from '../../tasks/agent-settings/agent-settings-panel.tsx';
import type { ChangeTaskSettings } from '../../tasks/use-task-settings-change.ts';
import './schedule-settings-form.css';

interface ScheduleSettingsFormProps {
  readonly settings: TaskSettings;
  readonly onChange: ChangeTaskSettings;
  readonly onProject: (key: string | null) => void;
  readonly prompt: string;
  readonly onPrompt: (prompt: string) => void;
}

export function ScheduleSettingsForm(props: ScheduleSettingsFormProps) {
  const { settings, onChange, onProject, prompt, onPrompt } = props;
  const t = useT();
  const fieldId = useId();
  const hintId = useId();
  const computer = useCapabilities().controlled?.name;
  const popovers = usePopoverAnchors<ComposerPopover>();
  const links = useStore(state => state.settings.chatProjects);
  const projects = useStore(state => state.settings.projects);
  return (
    <div className="schedule-prompt">
      <div className="schedule-prompt-head">
        <label className="field-label" htmlFor={fieldId}>
          {t('scheduled.prompt')}
        </label>
        <ScheduledAgentSettings settings={settings} onChange={onChange} />
      </div>
      <ComposerTray
        place={placeChip(t, {
          server: false,
          connection: undefined,
          localPlace: true,
          fixed: false,
          computer,
        })}
        project={composerProject({ chat: null, settings, links, projects })}
        projectBinding={popovers.chip('project')}
        folders={settings.folders}
        foldersBinding={popovers.chip('folders')}
        repository={undefined}
      />
      <div className="schedule-prompt-box">
        <textarea
          id={fieldId}
          className="schedule-prompt-field"
          rows={5}
          maxLength={SCHEDULED_PROMPT_MAX}
          placeholder={t('scheduled.promptPlaceholder')}
          aria-describedby={hintId}
          value={prompt}
          onChange={event => onPrompt(event.target.value)}
        />
        <div className="schedule-prompt-bar">
          <TaskSettingsChips
            settings={settings}
            chip={popovers.chip}
            approvalsWarn={settings.approvals !== 'auto'}
          />
          <ModelChip binding={popovers.chip('model')} settings={settings} />
        </div>
      </div>
      <p id={hintId} className="field-hint">
        {t('scheduled.promptHint')}
      </p>
      <ProjectPicker {...popovers.popover('project')} settings={settings} onChoose={onProject} />
      <TaskSettingsPopovers
        popovers={popovers}
        settings={settings}
        onChange={onChange}
        unattended
      />
    </div>
  );
}
