import type { TaskSettingsChange } from '../../../src/application/tasks/settings-change.ts';
import { runsLocally } from '../../../src/application/tasks/task-places.ts';
import { isPlanMode, PLAN_AGENT } from '../../../src/domain/agent/agents.ts';
import {
  SUBAGENTS_MAX_PARALLEL,
  SUBAGENTS_MIN_PARALLEL,
  type SubagentPolicy,
  type TaskSettings,
} from '../../../src/domain/tasks/task-settings.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { Switch } from '../../kit/switch.tsx';

interface AgentSwitchesProps {
  readonly settings: TaskSettings;
  /** With the number that is being picked. */
  readonly subagents: SubagentPolicy;
  readonly planOnly?: boolean;
  readonly planLocked: boolean;
  readonly onChange: (change: TaskSettingsChange) => void;
  readonly onPickParallel: (count: number) => void;
}

export function AgentSwitches(props: AgentSwitchesProps) {
  const { settings, subagents, planOnly = false, planLocked, onChange, onPickParallel } = props;
  const t = useT();
  const { enabled, maxParallel } = subagents;
  const onServer = !runsLocally(settings.executionTarget);
  const canStep = enabled && !onServer;
  const plan = (
    <Switch
      label={t('agentSettings.plan')}
      description={t('agentSettings.plan.desc')}
      checked={isPlanMode(settings)}
      disabled={planLocked}
      onChange={planning => onChange({ agent: planning ? PLAN_AGENT : undefined })}
    />
  );
  if (planOnly) return plan;
  return (
    <>
      {plan}
      <Switch
        label={t('agentSettings.parallel')}
        description={t('agentSettings.parallel.desc')}
        checked={enabled}
        onChange={next => onChange({ subagents: { enabled: next, maxParallel } })}
      />
      <div className={classNames('agent-settings-limit', !canStep && 'is-disabled')}>
        <div className="switch-text">
          <span className="switch-label">{t('agentSettings.limit')}</span>
          <span className="switch-desc">{t('agentSettings.limit.desc')}</span>
        </div>
        <IconButton
          icon="minus"
          size="sm"
          label={t('agentSettings.fewer')}
          disabled={!canStep || maxParallel <= SUBAGENTS_MIN_PARALLEL}
          onClick={() => onPickParallel(maxParallel - 1)}
        />
        <output>{maxParallel}</output>
        <IconButton
          icon="plus"
          size="sm"
          label={t('agentSettings.more')}
          disabled={!canStep || maxParallel >= SUBAGENTS_MAX_PARALLEL}
          onClick={() => onPickParallel(maxParallel + 1)}
        />
      </div>
      {onServer && <p className="agent-settings-hint">{t('agentSettings.remoteHint')}</p>}
    </>
  );
}
