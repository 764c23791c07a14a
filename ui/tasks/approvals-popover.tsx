/** Which actions of the agent wait for the user's answer. */
import { APPROVAL_TEXTS } from '../../src/application/tasks/setting-labels.ts';
import { APPROVAL_MODES } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { OptionGroup } from './option-group.tsx';
import { type SettingPopoverProps, TaskPopover } from './task-popover.tsx';
import { useTaskSettingsChange } from './use-task-settings-change.ts';

export const APPROVAL_ICONS = { always: 'hand', 'auto-read': 'eye', auto: 'zap' } as const;

export function ApprovalsPopover({ settings, onChange, ...popover }: SettingPopoverProps) {
  const t = useT();
  const change = useTaskSettingsChange(onChange);
  const label = t('approvals.title');
  return (
    <TaskPopover {...popover} label={label} fit titled>
      <OptionGroup
        label={label}
        value={settings.approvals}
        options={APPROVAL_MODES.map(mode => ({
          value: mode,
          icon: APPROVAL_ICONS[mode],
          title: t(APPROVAL_TEXTS[mode]),
          desc: t(`${APPROVAL_TEXTS[mode]}.desc`),
        }))}
        onChoose={approvals => {
          popover.onClose();
          change({ approvals });
        }}
      />
    </TaskPopover>
  );
}
