import { useState } from 'react';
import type { Translator } from '../../src/application/texts/translator.ts';
import { decidingRule } from '../../src/domain/permissions/rule-list.ts';
import type { PermissionRule } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { Select } from '../kit/select.tsx';
import { Badge, type Tone } from '../kit/status-marks.tsx';
import { TextField } from '../kit/text-field.tsx';
import { type RuleAction, type RuleTool, toolOptions } from './rule-options.ts';

const VERDICT_TONES: Readonly<Record<RuleAction, Tone>> = { ask: 'warn', allow: 'ok', deny: 'err' };

interface RuleCheckProps {
  readonly rules: readonly PermissionRule[];
  readonly inherited: number;
}

/** Tells what the rules say to a command or a file, before an agent comes upon it. */
export function RuleCheck({ rules, inherited }: RuleCheckProps) {
  const t = useT();
  const [tool, setTool] = useState<RuleTool>('bash');
  const [text, setText] = useState('');
  const value = text.trim();
  const index = decidingRule(rules, tool, value);
  const rule = rules[index];
  return (
    <section className="rules-check" aria-label={t('rules.check')}>
      <h3>{t('rules.check')}</h3>
      <div className="rules-check-fields">
        <Select label={t('rules.tool')} options={toolOptions(t)} value={tool} onChange={setTool} />
        <TextField
          className="rules-code"
          aria-label={t('rules.check')}
          placeholder={t('rules.check.placeholder')}
          spellCheck={false}
          value={text}
          onChange={event => setText(event.target.value)}
        />
      </div>
      <p className="rules-verdict" role="status">
        {value !== '' && rule && (
          <Badge tone={VERDICT_TONES[rule.action]}>{t(`rules.verdict.${rule.action}`)}</Badge>
        )}
        {value !== '' && <span>{reasonText(t, rule, index < inherited)}</span>}
      </p>
    </section>
  );
}

function reasonText(t: Translator, rule: PermissionRule | undefined, inherited: boolean): string {
  if (!rule) return t('rules.check.mode');
  const { pattern } = rule;
  return t(inherited ? 'rules.check.ruleInherited' : 'rules.check.rule', { pattern });
}
