import type { Translator } from '../../../src/application/texts/translator.ts';
import { inheritedRuleCount } from '../../../src/domain/permissions/rule-list.ts';
import type { PermissionRule } from '../../../src/domain/tasks/task-settings.ts';
import { useT } from '../../app/use-t.ts';
import { AgentSettingsNavButton } from './agent-settings-nav-button.tsx';

type Rules = readonly PermissionRule[];

interface RulesButtonProps {
  readonly rules: Rules | undefined;
  readonly defaults: Rules | undefined;
  readonly onClick: () => void;
}

export function RulesButton({ rules = [], defaults = [], onClick }: RulesButtonProps) {
  const t = useT();
  return (
    <AgentSettingsNavButton icon="shield" label={t('agentSettings.rules')} onClick={onClick}>
      {rulesText(t, rules.length, inheritedRuleCount(rules, defaults))}
    </AgentSettingsNavButton>
  );
}

function rulesText(t: Translator, n: number, inherited: number): string {
  if (n === 0) return t('agentSettings.rulesNone');
  if (inherited === 0) return t('agentSettings.rulesOwn', { n });
  if (inherited === n) return t('agentSettings.rulesDefaults', { n });
  return t('agentSettings.rulesMixed', { inherited, own: n - inherited });
}
