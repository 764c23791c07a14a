import { NETWORK_TEXTS } from '../../src/application/tasks/setting-labels.ts';
import { networkModeForUi } from '../../src/domain/tasks/task-defaults.ts';
import type { NetworkMode } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { OptionGroup } from './option-group.tsx';

const NETWORK_MODE_ROWS = [
  { mode: 'router-only', icon: 'lock' },
  { mode: 'allowlist', icon: 'list' },
  { mode: 'full', icon: 'globe' },
] as const;

interface NetworkModeOptionsProps {
  readonly label: string;
  readonly mode: NetworkMode;
  readonly onChoose: (mode: Exclude<NetworkMode, 'off'>) => void;
}

export function NetworkModeOptions({ label, mode, onChoose }: NetworkModeOptionsProps) {
  const t = useT();
  return (
    <OptionGroup
      label={label}
      value={networkModeForUi(mode)}
      options={NETWORK_MODE_ROWS.map(({ mode: value, icon }) => ({
        value,
        icon,
        title: t(NETWORK_TEXTS[value]),
        desc: t(`${NETWORK_TEXTS[value]}.desc`),
      }))}
      onChoose={onChoose}
    />
  );
}
