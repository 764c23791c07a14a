/** Commands to begin with. Their names are the same in every language. */
import { makeTranslator, type Translator } from '../../../src/application/texts/translator.ts';
import type { TaskCommand } from '../../../src/shared/agent-options-schema.ts';

const COMMAND_PRESETS = [
  { id: 'review', legacyName: 'review' },
  { id: 'summary', legacyName: 'summary' },
  { id: 'translate', legacyName: 'translate' },
] as const;

type CommandPreset = (typeof COMMAND_PRESETS)[number];

const LANGUAGES = ['ru', 'en'] as const;

/** Those that the user doesn't have yet, under their own name or another. */
export function missingPresets(commands: readonly TaskCommand[]): readonly CommandPreset[] {
  return COMMAND_PRESETS.filter(({ id, legacyName }) => {
    const templates = LANGUAGES.map(language =>
      makeTranslator(language)(`commands.preset.${id}.template`),
    );
    return !commands.some(
      ({ name, template }) => name === legacyName || templates.includes(template),
    );
  });
}

export function commandOfPreset(t: Translator, { id }: CommandPreset): TaskCommand {
  return {
    ...newCommand(),
    name: t(`commands.preset.${id}.name`),
    description: t(`commands.preset.${id}.description`),
    template: t(`commands.preset.${id}.template`),
  };
}

export function newCommand(): TaskCommand {
  const id = `cmd_${crypto.randomUUID().replaceAll('-', '')}`;
  return { id, name: '', description: '', template: '' };
}
