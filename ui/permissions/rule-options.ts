import type { Translator } from '../../src/application/texts/translator.ts';
import type { PermissionRule } from '../../src/domain/tasks/task-settings.ts';
import { PERMISSION_TOOLS } from '../../src/shared/agent-options-schema.ts';
import type { IconName } from '../kit/icon-paths.ts';
import type { SelectOption } from '../kit/select.tsx';

export type RuleTool = PermissionRule['tool'];
export type RuleAction = PermissionRule['action'];

export const RULE_TOOL_ICONS: Readonly<Record<RuleTool, IconName>> = {
  bash: 'terminal',
  edit: 'pencil',
  read: 'fileText',
  list: 'list',
  glob: 'search',
  grep: 'search',
  webfetch: 'globe',
  task: 'bot',
  skill: 'skill',
};

const RULE_ACTIONS = ['ask', 'allow', 'deny'] as const satisfies readonly RuleAction[];

/** Each is offered until the list has it. */
export const RULE_PRESETS = [
  { id: 'push', rule: { tool: 'bash', pattern: 'git push*', action: 'ask' } },
  { id: 'tests', rule: { tool: 'bash', pattern: 'npm test*', action: 'allow' } },
  { id: 'env', rule: { tool: 'edit', pattern: '*.env', action: 'deny' } },
] as const satisfies readonly { readonly id: string; readonly rule: PermissionRule }[];

export function toolOptions(t: Translator): readonly SelectOption<RuleTool>[] {
  return PERMISSION_TOOLS.map(value => ({
    value,
    label: t(`rules.tool.${value}`),
    icon: RULE_TOOL_ICONS[value],
  }));
}

export function actionOptions(t: Translator): readonly SelectOption<RuleAction>[] {
  return RULE_ACTIONS.map(value => ({ value, label: t(`rules.${value}`) }));
}
