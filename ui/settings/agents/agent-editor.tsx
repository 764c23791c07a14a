import { useState } from 'react';
import { modelUsableByAgent } from '../../../src/domain/models/model-choice.ts';
import {
  AGENT_DESCRIPTION_MAX,
  AGENT_NAME_MAX,
  AGENT_PROMPT_MAX,
  type AgentProfile,
} from '../../../src/domain/settings/settings-document.ts';
import { disabledToolsSchema } from '../../../src/shared/agent-options-schema.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Disclosure } from '../../kit/disclosure.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { Select } from '../../kit/select.tsx';
import { Switch } from '../../kit/switch.tsx';
import { TextArea } from '../../kit/text-area.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { OptionGroup } from '../../tasks/option-group.tsx';
import { Labelled } from '../parts/labelled.tsx';
import { AgentLimits } from './agent-limits.tsx';
import './agent-editor.css';

const USES = ['primary', 'subagent', 'both'] as const;
const EFFORTS = ['low', 'medium', 'high', 'xhigh'] as const;

type Effort = (typeof EFFORTS)[number];

interface AgentEditorProps {
  readonly agent: AgentProfile;
  readonly isNew: boolean;
  readonly onCancel: () => void;
  readonly onSave: (agent: AgentProfile) => void;
}

export function AgentEditor({ agent, isNew, onCancel, onSave }: AgentEditorProps) {
  const t = useT();
  const [draft, setDraft] = useState(agent);
  const change = (changed: Partial<AgentProfile>) => setDraft(old => ({ ...old, ...changed }));
  const name = draft.name.trim();
  const description = draft.description.trim();
  const helps = draft.use !== 'primary';
  const canSave =
    name !== '' &&
    (!helps || description !== '') &&
    disabledToolsSchema.safeParse(draft.disabledTools ?? []).success;
  return (
    <Dialog
      open
      title={t(isNew ? 'settings.agents.addTitle' : 'settings.agents.editTitle')}
      onClose={onCancel}
      footer={
        <>
          <Button onClick={onCancel}>{t('common.cancel')}</Button>
          <Button
            variant="primary"
            icon="check"
            disabled={!canSave}
            onClick={() => onSave({ ...draft, name, description })}
          >
            {t('common.save')}
          </Button>
        </>
      }
    >
      <div className="agent-editor">
        <TextField
          label={t('settings.agents.name')}
          placeholder={t('settings.agents.namePlaceholder')}
          maxLength={AGENT_NAME_MAX}
          value={draft.name}
          data-autofocus=""
          onChange={event => change({ name: event.target.value })}
        />
        <Labelled label={t('settings.agents.useTitle')}>
          <OptionGroup
            label={t('settings.agents.useTitle')}
            value={draft.use}
            options={USES.map(value => ({
              value,
              title: t(`settings.agents.use.${value}`),
              desc: t(`settings.agents.useHint.${value}`),
            }))}
            onChoose={use => change({ use })}
          />
        </Labelled>
        <TextField
          label={t('settings.agents.description')}
          hint={t(
            helps ? 'settings.agents.descriptionHint' : 'settings.agents.descriptionHintPrimary',
          )}
          maxLength={AGENT_DESCRIPTION_MAX}
          value={draft.description}
          onChange={event => change({ description: event.target.value })}
        />
        <TextArea
          label={t('settings.agents.prompt')}
          placeholder={t('settings.agents.promptPlaceholder')}
          maxLength={AGENT_PROMPT_MAX}
          value={draft.prompt}
          onChange={event => change({ prompt: event.target.value })}
        />
        <ModelFields agent={draft} onChange={change} />
        <Disclosure title={t('settings.agents.advanced')}>
          <AgentLimits agent={draft} onChange={setDraft} />
        </Disclosure>
        <Switch
          label={t('settings.agents.canEdit')}
          description={t('settings.agents.canEditHint')}
          checked={draft.canEdit}
          onChange={canEdit => change({ canEdit })}
        />
      </div>
    </Dialog>
  );
}

interface ModelFieldsProps {
  readonly agent: AgentProfile;
  readonly onChange: (change: Partial<AgentProfile>) => void;
}

function ModelFields({ agent, onChange }: ModelFieldsProps) {
  const t = useT();
  const models = useStore(state => state.models).filter(modelUsableByAgent);
  const effort = EFFORTS.find(known => known === agent.reasoningEffort) ?? '';
  return (
    <>
      <Labelled label={t('settings.agents.model')}>
        <Select
          label={t('settings.agents.model')}
          value={agent.modelId ?? ''}
          options={[
            { value: '', label: t('settings.agents.taskModel') },
            ...models.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          onChange={modelId => onChange({ modelId: modelId || null })}
        />
      </Labelled>
      <Labelled label={t('settings.agents.effort')}>
        <Select<Effort | ''>
          label={t('settings.agents.effort')}
          value={effort}
          options={[
            { value: '', label: t('settings.agents.effortTask') },
            ...EFFORTS.map(value => ({ value, label: t(`reasoning.${value}`) })),
          ]}
          onChange={value => onChange({ reasoningEffort: value || null })}
        />
      </Labelled>
    </>
  );
}
