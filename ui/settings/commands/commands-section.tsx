/** Requests that the user has saved, to send them by a slash and their name. */
import { useState } from 'react';
import type { Translator } from '../../../src/application/texts/translator.ts';
import {
  customAgentKey,
  DEFAULT_AGENT,
  PLAN_AGENT,
  primaryAgents,
} from '../../../src/domain/agent/agents.ts';
import type { AgentProfile } from '../../../src/domain/settings/settings-document.ts';
import { TASK_COMMANDS_MAX, type TaskCommand } from '../../../src/shared/agent-options-schema.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { Item, ItemList } from '../parts/item-list.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { useDeleteConfirm } from '../parts/use-delete-confirm.tsx';
import { CommandEditor } from './command-editor.tsx';
import { CommandExample } from './command-example.tsx';
import { commandOfPreset, missingPresets, newCommand } from './command-presets.ts';
import './commands-section.css';

const NO_COMMANDS: readonly TaskCommand[] = [];
const TEMPLATE_SHOWN = 120;

export function CommandsSection() {
  const t = useT();
  const { settings, taskSetup } = useApp();
  const commands = useStore(state => state.settings.commands) ?? NO_COMMANDS;
  const agents = useStore(state => state.settings.agents);
  const [edited, setEdited] = useState<TaskCommand | null>(null);
  const deletion = useDeleteConfirm();
  const isFull = commands.length >= TASK_COMMANDS_MAX;
  const presets = isFull ? [] : missingPresets(commands);

  const save = (command: TaskCommand) => {
    const isKnown = commands.some(({ id }) => id === command.id);
    settings.patchSettings({
      commands: isKnown
        ? commands.map(known => (known.id === command.id ? command : known))
        : [...commands, command],
    });
    setEdited(null);
  };

  return (
    <div className="item-page">
      <p className="item-page-hint">{t('commands.intro')}</p>
      <CommandExample />
      {commands.length === 0 ? (
        <p>{t('commands.empty')}</p>
      ) : (
        <ItemList label={t('settings.commands')}>
          {commands.map(command => (
            <Item
              key={command.id}
              title={<code>/{command.name}</code>}
              description={<CommandFacts command={command} agents={agents} />}
            >
              <IconButton
                icon="pencil"
                size="sm"
                label={t('commands.edit', { name: command.name })}
                onClick={() => setEdited(command)}
              />
              <IconButton
                icon="trash"
                size="sm"
                label={t('commands.remove', { name: command.name })}
                onClick={() =>
                  deletion.ask(`/${command.name}`, () => taskSetup.removeCommand(command.id))
                }
              />
            </Item>
          ))}
        </ItemList>
      )}
      <Button icon="plus" disabled={isFull} onClick={() => setEdited(newCommand())}>
        {t('commands.add')}
      </Button>
      {presets.length > 0 && (
        <SettingsGroup title={t('commands.presets')}>
          <div className="command-presets">
            {presets.map(preset => (
              <button
                key={preset.id}
                type="button"
                className="command-preset"
                onClick={() => setEdited(commandOfPreset(t, preset))}
              >
                <code>/{t(`commands.preset.${preset.id}.name`)}</code>
                <span>{t(`commands.preset.${preset.id}.description`)}</span>
              </button>
            ))}
          </div>
        </SettingsGroup>
      )}
      {deletion.dialog}
      {edited && (
        <CommandEditor
          draft={edited}
          commands={commands}
          onSave={save}
          onClose={() => setEdited(null)}
        />
      )}
    </div>
  );
}

interface CommandFactsProps {
  readonly command: TaskCommand;
  readonly agents: readonly AgentProfile[];
}

function CommandFacts({ command, agents }: CommandFactsProps) {
  const t = useT();
  const { description, template, agent, modelId } = command;
  const switched = [agent && agentLabel(t, agent, agents), modelId].filter(Boolean);
  return (
    <>
      <div>{description || template.slice(0, TEMPLATE_SHOWN)}</div>
      {switched.length > 0 && <div>{t('commands.switches', { what: switched.join(', ') })}</div>}
    </>
  );
}

function agentLabel(t: Translator, agent: string, agents: readonly AgentProfile[]): string {
  if (agent === DEFAULT_AGENT) return t('agentPicker.default');
  if (agent === PLAN_AGENT) return t('composer.plan');
  return primaryAgents(agents).find(({ id }) => customAgentKey(id) === agent)?.name ?? agent;
}
