/** Which of the user's agents works on a task. */
import { runsLocally } from '../../src/application/tasks/task-places.ts';
import {
  agentOf,
  customAgentKey,
  DEFAULT_AGENT,
  primaryAgents,
} from '../../src/domain/agent/agents.ts';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { useSettingsSectionOpener } from '../settings/use-settings-section-opener.ts';
import { OptionGroup } from './option-group.tsx';
import { type SettingPopoverProps, TaskPopover } from './task-popover.tsx';
import { useTaskSettingsChange } from './use-task-settings-change.ts';

export function AgentPicker({ settings, onChange, ...popover }: SettingPopoverProps) {
  const t = useT();
  const change = useTaskSettingsChange(onChange);
  const agents = primaryAgents(useStore(state => state.settings.agents));
  const openAgents = useSettingsSectionOpener('agents');
  const label = t('agentPicker.title');
  // A server has a default agent of its own: there ours is asked for by its name.
  const standard = runsLocally(settings.executionTarget) ? undefined : DEFAULT_AGENT;
  return (
    <TaskPopover
      {...popover}
      label={label}
      titled
      headAction={
        openAgents && (
          <IconButton
            icon="settings"
            size="xs"
            label={t('agentPicker.manage')}
            onClick={() => {
              popover.onClose();
              openAgents();
            }}
          />
        )
      }
    >
      <OptionGroup
        label={label}
        value={agentOf(settings)}
        options={[
          { value: DEFAULT_AGENT, icon: 'bot', title: t('agentPicker.default') },
          ...agents.map(({ id, name }) => ({
            value: customAgentKey(id),
            icon: 'bot' as const,
            title: name,
          })),
        ]}
        onChoose={agent => {
          popover.onClose();
          change({ agent: agent === DEFAULT_AGENT ? standard : agent });
        }}
      />
    </TaskPopover>
  );
}
