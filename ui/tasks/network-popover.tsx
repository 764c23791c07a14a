/** What of the internet a task may reach. */
import { TASK_NETWORK_ALLOWLIST_MAX } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { DomainAllowlist } from './domain-allowlist.tsx';
import { NetworkModeOptions } from './network-mode-options.tsx';
import { type SettingPopoverProps, TaskPopover } from './task-popover.tsx';
import { useTaskSettingsChange } from './use-task-settings-change.ts';

export function NetworkPopover({ settings, onChange, ...popover }: SettingPopoverProps) {
  const t = useT();
  const change = useTaskSettingsChange(onChange);
  const { network, isolation } = settings;
  const label = t('network.title');
  const list = (allowlist: readonly string[]) => change({ network: { ...network, allowlist } });
  return (
    <TaskPopover {...popover} label={label} fit titled>
      <NetworkModeOptions
        label={label}
        mode={network.mode}
        onChoose={mode => {
          popover.onClose();
          change({ network: { ...network, mode } });
        }}
      />
      {network.mode === 'allowlist' && (
        <div className="task-popover-section">
          <DomainAllowlist
            domains={network.allowlist}
            limit={TASK_NETWORK_ALLOWLIST_MAX}
            onAdd={domain => list([...network.allowlist, domain])}
            onRemove={domain => list(network.allowlist.filter(other => other !== domain))}
          />
        </div>
      )}
      {isolation === 'none' && network.mode !== 'full' && (
        <p className="task-popover-hint">{t('network.advisory')}</p>
      )}
    </TaskPopover>
  );
}
