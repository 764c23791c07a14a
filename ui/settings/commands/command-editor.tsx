import { useState } from 'react';
import {
  customAgentKey,
  DEFAULT_AGENT,
  PLAN_AGENT,
  primaryAgents,
} from '../../../src/domain/agent/agents.ts';
import { modelUsableByAgent } from '../../../src/domain/models/model-choice.ts';
import {
  TASK_COMMAND_DESCRIPTION_MAX,
  TASK_COMMAND_NAME,
  TASK_COMMAND_NAME_MAX,
  type TaskCommand,
} from '../../../src/shared/agent-options-schema.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Disclosure } from '../../kit/disclosure.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { Select } from '../../kit/select.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { FIELD_EXAMPLES } from '../parts/field-examples.ts';
import { Labelled } from '../parts/labelled.tsx';
import { CommandTemplate } from './command-template.tsx';
import { CommandTrial } from './command-trial.tsx';

interface CommandEditorProps {
  readonly draft: TaskCommand;
  /** Those that are saved: names are unique. */
  readonly commands: readonly TaskCommand[];
  readonly onSave: (command: TaskCommand) => void;
  readonly onClose: () => void;
}

export function CommandEditor({ draft, commands, onSave, onClose }: CommandEditorProps) {
  const t = useT();
  const [command, setCommand] = useState(draft);
  const { name, description, template } = command;
  const isValid = name.length <= TASK_COMMAND_NAME_MAX && TASK_COMMAND_NAME.test(name);
  const isTaken = commands.some(known => known.id !== command.id && known.name === name);
  const shownName = isValid ? name : t('commands.nameSample');
  const change = (changed: Partial<TaskCommand>) => setCommand(old => ({ ...old, ...changed }));

  const nameError = () => {
    if (isTaken) return t('commands.nameTaken');
    return name !== '' && !isValid ? t('commands.nameInvalid') : undefined;
  };

  return (
    <Dialog
      open
      title={t('commands.editor')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button
            variant="primary"
            disabled={!isValid || isTaken || template.trim() === ''}
            onClick={() => onSave({ ...command, template: template.trim() })}
          >
            {t('common.save')}
          </Button>
        </>
      }
    >
      <div className="command-editor">
        <TextField
          label={t('commands.name')}
          hint={t('commands.nameHint', { name: shownName })}
          error={nameError()}
          placeholder={FIELD_EXAMPLES.commandName}
          maxLength={TASK_COMMAND_NAME_MAX}
          spellCheck={false}
          value={name}
          data-autofocus=""
          onChange={event => change({ name: event.target.value.trim() })}
        />
        <TextField
          label={t('commands.description')}
          hint={t('commands.descriptionHint')}
          maxLength={TASK_COMMAND_DESCRIPTION_MAX}
          value={description}
          onChange={event => change({ description: event.target.value })}
        />
        <CommandTemplate template={template} onChange={text => change({ template: text })} />
        <CommandTrial name={shownName} command={command} />
        <Disclosure
          title={t('commands.advanced')}
          openAtFirst={Boolean(draft.agent || draft.modelId)}
        >
          <CommandSwitches command={command} onChange={setCommand} />
        </Disclosure>
      </div>
    </Dialog>
  );
}

interface CommandSwitchesProps {
  readonly command: TaskCommand;
  readonly onChange: (command: TaskCommand) => void;
}

/** What the task changes to before the text is sent. */
function CommandSwitches({ command, onChange }: CommandSwitchesProps) {
  const t = useT();
  const agents = primaryAgents(useStore(state => state.settings.agents));
  const models = useStore(state => state.models).filter(modelUsableByAgent);
  const keep = { value: '', label: t('commands.keep') };
  const choose = (key: 'agent' | 'modelId', value: string) => {
    const { [key]: _old, ...others } = command;
    onChange(value === '' ? others : { ...others, [key]: value });
  };
  return (
    <>
      <Labelled label={t('commands.agent')}>
        <Select
          label={t('commands.agent')}
          value={command.agent ?? ''}
          options={[
            keep,
            { value: DEFAULT_AGENT, label: t('agentPicker.default') },
            { value: PLAN_AGENT, label: t('composer.plan') },
            ...agents.map(({ id, name }) => ({ value: customAgentKey(id), label: name })),
          ]}
          onChange={agent => choose('agent', agent)}
        />
      </Labelled>
      <Labelled label={t('commands.model')}>
        <Select
          label={t('commands.model')}
          value={command.modelId ?? ''}
          options={[keep, ...models.map(({ id, name }) => ({ value: id, label: name }))]}
          onChange={modelId => choose('modelId', modelId)}
        />
      </Labelled>
    </>
  );
}
