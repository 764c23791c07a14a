/** How far the agent is kept from the user's computer. */
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import { ISOLATION_LEVELS } from '../../src/domain/tasks/task-settings.ts';
import { useApp, useCapabilities, useStore } from '../app/app-context.tsx';
import { useResource } from '../app/use-resource.ts';
import { useT } from '../app/use-t.ts';
import { IsolationOptions } from './isolation-options.tsx';
import { type SettingPopoverProps, TaskPopover } from './task-popover.tsx';
import { useTaskSettingsChange } from './use-task-settings-change.ts';

export function IsolationPopover({ settings, ...popover }: SettingPopoverProps) {
  const t = useT();
  const change = useTaskSettingsChange();
  const { ports } = useApp();
  const { executionPlatform } = useCapabilities();
  const vmFailed = useStore(state => state.sandbox.kind === 'unsupported');
  // Asked each time: the user may just have installed what a level needs.
  const load = popover.open ? () => ports.sandbox.isolationLevels() : null;
  const { value: troubles } = useResource(load, [ports]);
  const missing = ISOLATION_LEVELS.filter(
    level => troubles?.[level] || (level === 'vm' && vmFailed),
  );
  const label = t('isolation.title');
  return (
    <TaskPopover {...popover} label={label} fit titled>
      <IsolationOptions
        label={label}
        value={settings.isolation}
        platform={executionPlatform}
        unavailable={missing}
        onChoose={isolation => {
          popover.onClose();
          change({ isolation });
        }}
      />
      {troubles?.process && (
        <p className="task-popover-hint">{errorMessageText(t, troubles.process)}</p>
      )}
    </TaskPopover>
  );
}
