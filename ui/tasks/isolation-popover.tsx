/** How far the agent is kept from the user's computer. */
import { ISOLATION_LEVELS } from '../../src/domain/tasks/task-settings.ts';
import { useCapabilities, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { IsolationOptions } from './isolation-options.tsx';
import { type SettingPopoverProps, TaskPopover } from './task-popover.tsx';
import { useTaskSettingsChange } from './use-task-settings-change.ts';

export function IsolationPopover({ settings, ...popover }: SettingPopoverProps) {
  const t = useT();
  const change = useTaskSettingsChange();
  const { executionPlatform } = useCapabilities();
  const served = useStore(state => state.isolationLevels);
  const vmFailed = useStore(state => state.sandbox.kind === 'unsupported');
  const label = t('isolation.title');
  return (
    <TaskPopover {...popover} label={label} fit titled>
      <IsolationOptions
        label={label}
        value={settings.isolation}
        platform={executionPlatform}
        unavailable={ISOLATION_LEVELS.filter(
          level => !served.includes(level) || (level === 'vm' && vmFailed),
        )}
        onChoose={isolation => {
          popover.onClose();
          change({ isolation });
        }}
      />
    </TaskPopover>
  );
}
