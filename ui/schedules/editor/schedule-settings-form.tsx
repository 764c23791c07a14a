/** What the agent shall do, amid the same chips as a message: where, with what, and what it may do. */
import { useId } from 'react';
import type { ComposerPopover } from '../../../src/application/app/ui-state.ts';
import { composerProject } from '../../../src/application/composer/composer-project.ts';
import { placeChip } from '../../../src/application/composer/place-chip.ts';
import { runsLocally } from '../../../src/application/tasks/task-places.ts';
import { SCHEDULED_PROMPT_MAX } from '../../../src/domain/schedules/scheduled-tasks.ts';
import type { RemoteProjectEntry } from '../../../src/domain/servers/environments.ts';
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
import { OptionGroup } from '../../tasks/option-group.tsx';
import { type OwnPlaces, PlacePopover } from '../../tasks/place/place-popover.tsx';
import { type SettingPopoverProps, TaskPopover } from '../../tasks/task-popover.tsx';
import type { ChangeTaskSettings } from '../../tasks/use-task-settings-change.ts';
import { type ServerCatalogue, serverProjectOf } from './use-server-catalogue.ts';
import './schedule-settings-form.css';

interface ScheduleSettingsFormProps {
  readonly settings: TaskSettings;
  readonly onChange: ChangeTaskSettings;
  readonly onProject: (key: string | null) => void;
  readonly server: ServerCatalogue;
  /** Null for a job of a server: it stays where it is. */
  readonly places: OwnPlaces | null;
  readonly prompt: string;
  readonly onPrompt: (prompt: string) => void;
}

export function ScheduleSettingsForm(props: ScheduleSettingsFormProps) {
  const { settings, onChange, onProject, server, places, prompt, onPrompt } = props;
  const t = useT();
  const fieldId = useId();
  const hintId = useId();
  const { localPlace, controlled } = useCapabilities();
  const popovers = usePopoverAnchors<ComposerPopover>();
  const links = useStore(state => state.settings.chatProjects);
  const projects = useStore(state => state.settings.projects);
  const { executionTarget } = settings;
  const onServer = !runsLocally(executionTarget);
  /** It works on projects of its own, and gives tasks no tools. */
  const isManaged = onServer && server.connection?.kind !== 'opencode';
  const serverProject = serverProjectOf(server.projects, server.connection, executionTarget);
  const projectThere = serverProject ? { name: serverProject.name, folders: [] } : null;
  const projectHere = composerProject({ chat: null, settings, links, projects });
  return (
    <div className="schedule-prompt">
      <div className="schedule-prompt-head">
        <label className="field-label" htmlFor={fieldId}>
          {t('scheduled.prompt')}
        </label>
        {!isManaged && <ScheduledAgentSettings settings={settings} onChange={onChange} />}
      </div>
      <ComposerTray
        place={placeChip(t, {
          server: onServer,
          connection: server.connection,
          localPlace,
          fixed: places === null,
          computer: controlled?.name,
        })}
        placeBinding={places ? popovers.chip('execution') : undefined}
        project={isManaged || !places ? projectThere : projectHere}
        projectBinding={places ? popovers.chip('project') : undefined}
        folders={settings.folders}
        foldersBinding={isManaged || !places ? undefined : popovers.chip('folders')}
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
            agentLocked={onServer}
          />
          <ModelChip binding={popovers.chip('model')} settings={settings} />
        </div>
      </div>
      <p id={hintId} className="field-hint">
        {t('scheduled.promptHint')}
      </p>
      {places && (
        <PlacePopover {...popovers.popover('execution')} settings={settings} places={places} />
      )}
      {isManaged ? (
        <ServerProjectPopover
          {...popovers.popover('project')}
          projects={server.projects}
          settings={settings}
          onChange={onChange}
        />
      ) : (
        <ProjectPicker {...popovers.popover('project')} settings={settings} onChoose={onProject} />
      )}
      <TaskSettingsPopovers
        popovers={popovers}
        settings={settings}
        onChange={onChange}
        unattended
        reasoningLocked={isManaged}
      />
    </div>
  );
}

interface ServerProjectPopoverProps extends Omit<SettingPopoverProps, 'onChange'> {
  readonly projects: readonly RemoteProjectEntry[];
  readonly onChange: ChangeTaskSettings;
}

/** A managed server works on copies of what was published there. */
function ServerProjectPopover(props: ServerProjectPopoverProps) {
  const { projects, settings, onChange, ...popover } = props;
  const t = useT();
  const { executionTarget: target } = settings;
  if (target?.kind !== 'remote') return null;
  return (
    <TaskPopover {...popover} label={t('remote.project')} fit titled>
      <OptionGroup
        label={t('remote.project')}
        value={target.projectId ?? ''}
        options={projects.map(({ id, name }) => ({ value: id, icon: 'folder', title: name }))}
        onChoose={projectId => {
          onChange({ executionTarget: { ...target, projectId } });
          popover.onClose();
        }}
      />
    </TaskPopover>
  );
}
