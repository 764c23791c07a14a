/** A slash command is a saved request: what is typed after its name is put into its template. */

import { MESSAGE_TEXT_MAX } from '../../domain/chats/message-limits.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { TaskCommand } from '../../shared/agent-options-schema.ts';

export interface ExpandedCommand {
  readonly command: TaskCommand;
  readonly text: string;
}

const COMMANDS_OFFERED = 10;

const INVOCATION = /^\/([A-Za-z][\w-]*)(?:\s+(.*))?$/s;
const BEGUN_NAME = /^\/([\w-]*)$/;
const ARGUMENT = /"((?:\\.|[^"\\])*)"|'([^']*)'|\S+/gs;
const PLACEHOLDER = /\$ARGUMENTS(?!\w)|\$([1-9]\d*)/g;

/** Null for a text that names no known command: it is sent as it stands. */
export function expandCommand(
  typed: string,
  commands: readonly TaskCommand[],
): ExpandedCommand | null {
  const [, name, rest = ''] = INVOCATION.exec(typed) ?? [];
  const command = commands.find(known => known.name === name);
  if (!command) return null;
  const text = fillTemplate(command.template, rest);
  if (text.length > MESSAGE_TEXT_MAX || text.trim() === '') throw invalidExpansion();
  return { command, text };
}

/** What to offer while the text is nothing but the beginning of a command; null for any other text. */
export function matchingCommands(
  typed: string,
  commands: readonly TaskCommand[],
): readonly TaskCommand[] | null {
  const begun = BEGUN_NAME.exec(typed)?.[1]?.toLowerCase();
  if (begun === undefined) return null;
  return commands
    .filter(({ name }) => name.toLowerCase().startsWith(begun))
    .slice(0, COMMANDS_OFFERED);
}

function fillTemplate(template: string, rest: string): string {
  const words = splitArguments(rest);
  let grown = 0;
  return template.replace(PLACEHOLDER, (found, position: string | undefined, offset: number) => {
    const value = position === undefined ? rest : (words[Number(position) - 1] ?? '');
    // A template of many placeholders would multiply a long argument into gigabytes.
    if (offset + grown + value.length > MESSAGE_TEXT_MAX) throw invalidExpansion();
    grown += value.length - found.length;
    return value;
  });
}

function splitArguments(rest: string): readonly string[] {
  return Array.from(
    rest.matchAll(ARGUMENT),
    ([word, doubleQuoted, singleQuoted]) =>
      doubleQuoted?.replace(/\\(["\\])/g, '$1') ?? singleQuoted ?? word,
  );
}

function invalidExpansion(): Error {
  return new Error('command-expansion-invalid');
}

/** What a saved command changes in the task's settings before its text is sent; null for nothing. */
export function commandSettingsPatch({
  agent,
  modelId,
}: TaskCommand): Pick<Partial<TaskSettings>, 'agent' | 'modelId'> | null {
  if (!agent && !modelId) return null;
  return { ...(agent && { agent }), ...(modelId && { modelId }) };
}
