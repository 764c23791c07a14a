/** How far the agent is kept from the user's computer. */
import { useCapabilities } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { IsolationOptions } from './isolation-options.tsx';
import { type SettingPopoverProps, TaskPopover } from './task-popover.tsx';
import { useMissingLevels } from './use-missing-levels.ts';
import { useTaskSettingsChange } from './use-task-settings-change.ts';

interface IsolationPopoverProps extends SettingPopoverProps {
  /** Nobody is there to answer for the task while it runs. */
  readonly unattended?: boolean;
}

export function IsolationPopover(props: IsolationPopoverProps) {
  const { settings, onChange, unattended = false, ...popover } = props;
  const t = useT();
  const change = useTaskSettingsChange(onChange);
  const { executionPlatform } = useCapabilities();
  const missing = useMissingLevels(popover.open);
  const label = t('isolation.title');
  return (
    <TaskPopover {...popover} label={label} fit titled>
      <IsolationOptions
        label={label}
        value={settings.isolation}
        platform={executionPlatform}
        missing={missing}
        unattended={unattended}
        onChoose={isolation => {
          popover.onClose();
          change({ isolation });
        }}
      />
    </TaskPopover>
  );
}
