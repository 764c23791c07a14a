import type { PermissionRule } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { IconLabel } from '../kit/icon-label.tsx';
import { RULE_TOOL_ICONS } from './rule-options.ts';

/** What a rule is about. */
export function RuleFacts({ rule: { tool, pattern } }: { readonly rule: PermissionRule }) {
  const t = useT();
  return (
    <>
      <IconLabel
        icon={RULE_TOOL_ICONS[tool]}
        text={t(`rules.tool.${tool}`)}
        className="rule-tool"
      />
      <code className="rule-pattern" title={pattern}>
        {pattern}
      </code>
    </>
  );
}
