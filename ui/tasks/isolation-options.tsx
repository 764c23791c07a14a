/** The levels of isolation that a platform has, with what each of them means there. */
import type { ClientPlatform } from '../../src/application/ports/capabilities.ts';
import { isolationLevelsFor } from '../../src/domain/tasks/task-defaults.ts';
import type { Isolation } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { Badge } from '../kit/status-marks.tsx';
import { OptionGroup } from './option-group.tsx';

const ISOLATION_ICONS = { vm: 'box', process: 'shield', none: 'shieldOff' } as const;

interface IsolationOptionsProps {
  readonly value: Isolation;
  readonly platform: ClientPlatform;
  readonly label: string;
  readonly onChoose: (level: Isolation) => void;
  /** Why this computer can't give some of the platform's levels. */
  readonly missing: ReadonlyMap<string, string>;
  /** Without the user, no task may do whatever the user's own programs may. */
  readonly unattended?: boolean;
}

export function IsolationOptions(props: IsolationOptionsProps) {
  const { platform, missing, unattended = false, ...group } = props;
  const t = useT();
  const levels = isolationLevelsFor(platform);
  const descriptions = {
    vm: 'isolation.vm.desc',
    process: `isolation.process.desc.${platform}`,
    none: 'isolation.noneWarning',
  } as const;

  const isRefused = (level: Isolation) => unattended && level === 'none';
  const badgeOf = (level: Isolation) => {
    if (missing.has(level)) return <Badge tone="err">{t('isolation.unavailable')}</Badge>;
    const standsIn = level === 'process' && levels.includes('vm') && missing.has('vm');
    return standsIn && <Badge>{t('isolation.fallback')}</Badge>;
  };

  return (
    <OptionGroup
      {...group}
      options={levels.map(level => ({
        value: level,
        icon: ISOLATION_ICONS[level],
        title: t(`isolation.${level}`),
        desc: t(descriptions[level]),
        badge: badgeOf(level),
        disabled: missing.has(level) || isRefused(level),
        note: isRefused(level) ? t('isolation.unattended') : missing.get(level),
      }))}
    />
  );
}
