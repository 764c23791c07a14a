/** The user's own rules about what the agent may do: an ordered list, of which the lowest rule wins. */
import { useRef } from 'react';
import type { PermissionRule } from '../../src/domain/tasks/task-settings.ts';
import { PERMISSION_RULES_MAX } from '../../src/shared/agent-options-schema.ts';
import { equal } from '../../src/shared/unknown-values.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { NewRule } from './new-rule.tsx';
import { OwnRules } from './own-rules.tsx';
import { RuleCheck } from './rule-check.tsx';
import { RuleFacts } from './rule-facts.tsx';
import { RULE_PRESETS } from './rule-options.ts';
import './permission-rules-editor.css';

type Rules = readonly PermissionRule[];

export interface PermissionRulesEditorProps {
  readonly rules: Rules;
  readonly onChange: (rules: Rules) => void;
  /** How many rules at the beginning come from the settings and can't be changed here. */
  readonly inherited?: number;
  readonly onEditInherited?: (() => void) | undefined;
  /** The rules are for a task that runs on a server. */
  readonly serverTask?: boolean;
}

export function PermissionRulesEditor({
  rules,
  onChange,
  inherited = 0,
  onEditInherited,
  serverTask = false,
}: PermissionRulesEditorProps) {
  const t = useT();
  const pattern = useRef<HTMLInputElement>(null);
  const given = rules.slice(0, inherited);
  const own = rules.slice(inherited);
  const isFull = rules.length >= PERMISSION_RULES_MAX;
  const presets = RULE_PRESETS.filter(({ rule }) => !rules.some(known => equal(known, rule)));
  const changeOwn = (changed: Rules) => onChange([...given, ...changed]);
  const add = (rule: PermissionRule) => changeOwn([...own, rule]);
  return (
    <div className="rules">
      {inherited > 0 && (
        <section className="rules-part" aria-label={t('rules.inherited')}>
          <div className="rules-head">
            <h3>{t('rules.inherited')}</h3>
            {onEditInherited && (
              <Button variant="text" size="sm" onClick={onEditInherited}>
                {t('rules.inheritedEdit')}
              </Button>
            )}
          </div>
          <ul className="rules-list">
            {given.map((rule, index) => (
              <li key={index} className="rule">
                <RuleFacts rule={rule} />
                <span className="rule-given">{t(`rules.${rule.action}`)}</span>
              </li>
            ))}
          </ul>
        </section>
      )}
      <section className="rules-part" aria-label={t(inherited > 0 ? 'rules.own' : 'rules.title')}>
        {inherited > 0 && (
          <div className="rules-head">
            <h3>{t('rules.own')}</h3>
            <span>{t('rules.count', { n: own.length })}</span>
          </div>
        )}
        {own.length > 0 ? (
          <OwnRules rules={own} onChange={changeOwn} onEmptied={() => pattern.current?.focus()} />
        ) : (
          <p className="rules-none">{t('rules.none')}</p>
        )}
        <NewRule field={pattern} disabled={isFull} onAdd={add} />
        {presets.length > 0 && (
          <div className="rules-presets">
            {presets.map(({ id, rule }) => (
              <Button
                key={id}
                size="sm"
                icon="plus"
                disabled={isFull}
                onClick={() => {
                  add(rule);
                  // The button goes with its press.
                  pattern.current?.focus();
                }}
              >
                {t(`rules.preset.${id}`)}
              </Button>
            ))}
          </div>
        )}
      </section>
      <RuleCheck rules={rules} inherited={inherited} />
      <p className="rules-hint">
        {t('rules.hint')}
        {serverTask && ` ${t('rules.taskHint')}`}
      </p>
    </div>
  );
}
