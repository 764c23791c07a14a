/** Says in words what the agent of a task may do; each chip opens where that is changed. */
import type { ComposerPopover } from '../../src/application/app/ui-state.ts';
import {
  APPROVAL_TEXTS,
  approvalsLabel,
  isolationShortLabel,
  NETWORK_TEXTS,
  networkLabel,
  settingLabel,
} from '../../src/application/tasks/setting-labels.ts';
import { runsLocally } from '../../src/application/tasks/task-places.ts';
import { customAgentKey, primaryAgents } from '../../src/domain/agent/agents.ts';
import { networkModeForUi } from '../../src/domain/tasks/task-defaults.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { useCapabilities, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Chip } from '../kit/chip.tsx';
import type { IconName } from '../kit/icon-paths.ts';
import type { Tone } from '../kit/status-marks.tsx';
import { APPROVAL_ICONS } from '../tasks/approvals-popover.tsx';
import type { ChipBinding } from './use-popover-anchors.ts';
import './task-settings-chips.css';

interface TaskSettingsChipsProps {
  readonly settings: TaskSettings;
  readonly chip: (id: ComposerPopover) => ChipBinding;
  /** In place of the approval mode. */
  readonly approvalsValue?: string | undefined;
  /** Marks that the agent will wait for answers. */
  readonly approvalsWarn?: boolean;
  /** Who runs the task decides which agent works on it. */
  readonly agentLocked?: boolean;
}

export function TaskSettingsChips(props: TaskSettingsChipsProps) {
  const { settings, chip, approvalsValue, approvalsWarn = false, agentLocked = false } = props;
  const t = useT();
  const { isolation, network, approvals } = settings;
  const { localPlace } = useCapabilities();
  const mode = networkModeForUi(network.mode);
  const isolated = isolation !== 'none';
  return (
    <div className="task-chips">
      {/* A server isolates its tasks by its own rules. */}
      {localPlace && runsLocally(settings.executionTarget) && (
        <>
          <SettingChip
            binding={chip('isolation')}
            icon={isolated ? 'shieldCheck' : 'shieldOff'}
            area={t('composer.isolation')}
            value={isolationShortLabel(t, isolation)}
            plain={t(`isolation.${isolation}`)}
            meaning={isolated ? undefined : t('isolation.noneWarning')}
          />
          <SettingChip
            binding={chip('network')}
            icon={mode === 'router-only' ? 'lock' : 'globe'}
            area={t('composer.network')}
            value={networkLabel(t, network)}
            plain={mode === 'full' ? t('composer.network.full') : undefined}
            meaning={t(`${NETWORK_TEXTS[mode]}.desc`)}
          />
        </>
      )}
      <SettingChip
        binding={chip('approvals')}
        tone={approvalsWarn ? 'warn' : 'neutral'}
        icon={APPROVAL_ICONS[approvals]}
        area={t('composer.approvals')}
        value={approvalsValue ?? approvalsLabel(t, approvals)}
        plain={approvalsValue ?? t(`composer.${APPROVAL_TEXTS[approvals]}`)}
        meaning={approvalsValue ? undefined : t(`${APPROVAL_TEXTS[approvals]}.desc`)}
      />
      <AgentChip binding={chip('agent')} agent={settings.agent} disabled={agentLocked} />
    </div>
  );
}

interface AgentChipProps {
  readonly binding: ChipBinding;
  readonly agent: string | undefined;
  readonly disabled: boolean;
}

/** Only for users who have made agents of their own to choose from. */
function AgentChip({ binding, agent, disabled }: AgentChipProps) {
  const t = useT();
  const agents = primaryAgents(useStore(state => state.settings.agents));
  const leading = agents.find(({ id }) => customAgentKey(id) === agent);
  if (agents.length === 0) return null;
  const label = settingLabel(t('agentPicker.title'), leading?.name ?? t('agentPicker.default'));
  return (
    <Chip
      {...binding}
      icon="bot"
      caret={false}
      disabled={disabled}
      aria-label={label}
      title={label}
    >
      {leading?.name}
    </Chip>
  );
}

interface SettingChipProps {
  readonly binding: ChipBinding;
  readonly tone?: Tone;
  readonly icon: IconName;
  /** The setting and its value, as its popover calls them. */
  readonly area: string;
  readonly value: string;
  /** Shown in their place: what that comes to, for somebody who has never opened the popover. */
  readonly plain: string | undefined;
  readonly meaning: string | undefined;
}

function SettingChip({
  binding,
  tone = 'neutral',
  icon,
  area,
  value,
  plain,
  meaning,
}: SettingChipProps) {
  const label = settingLabel(area, value);
  return (
    <Chip
      {...binding}
      tone={tone}
      icon={icon}
      caret={false}
      // Holds the words that are shown: who speaks to the computer says those.
      aria-label={settingLabel(area, plain ?? value)}
      aria-description={meaning}
      title={meaning ? `${label}\n${meaning}` : label}
    >
      {plain ?? label}
    </Chip>
  );
}
