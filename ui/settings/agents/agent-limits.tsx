/** What few change of an agent: how its model answers, and which tools it may use. */
import { useState } from 'react';
import type { AgentProfile } from '../../../src/domain/settings/settings-document.ts';
import {
  PROFILE_NUMBER_BOUNDS,
  profileNumbersSchema,
} from '../../../src/shared/agent-options-schema.ts';
import { useT } from '../../app/use-t.ts';
import { NumberField } from '../../kit/number-field.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { PermissionRulesEditor } from '../../permissions/permission-rules-editor.tsx';

const NUMBERS = [
  { key: 'temperature', step: 0.1 },
  { key: 'topP', step: 0.1 },
  { key: 'maxSteps', step: 1 },
] as const;

interface AgentLimitsProps {
  readonly agent: AgentProfile;
  readonly onChange: (agent: AgentProfile) => void;
}

export function AgentLimits({ agent, onChange }: AgentLimitsProps) {
  const t = useT();
  const [tools, setTools] = useState((agent.disabledTools ?? []).join(', '));
  const changeNumber = (key: (typeof NUMBERS)[number]['key'], value: number | undefined) => {
    const { [key]: _old, ...others } = agent;
    onChange(value === undefined ? others : { ...others, [key]: value });
  };
  const changeTools = (text: string) => {
    setTools(text);
    const names = text.split(',').map(name => name.trim());
    onChange({ ...agent, disabledTools: names.filter(name => name !== '') });
  };
  return (
    <>
      <div className="agent-numbers">
        {NUMBERS.map(({ key, step }) => (
          <NumberField
            key={key}
            label={t(`settings.agents.${key}`)}
            value={agent[key]}
            {...PROFILE_NUMBER_BOUNDS[key]}
            step={step}
            accepts={value => profileNumbersSchema.safeParse({ [key]: value }).success}
            onChange={value => changeNumber(key, value)}
          />
        ))}
      </div>
      <TextField
        label={t('settings.agents.disabledTools')}
        hint={t('settings.agents.disabledToolsHint')}
        spellCheck={false}
        value={tools}
        onChange={event => changeTools(event.target.value)}
      />
      <PermissionRulesEditor
        rules={agent.permissionRules ?? []}
        onChange={permissionRules => onChange({ ...agent, permissionRules })}
      />
    </>
  );
}
