/** The language servers and formatters that the user adds to those of the engine. */
import {
  LANGUAGE_PROGRAMS_PER_KIND_MAX,
  type LanguageTools,
  languageToolsSchema,
} from '../../shared/agent-options-schema.ts';
import { splitCommandLine } from '../settings/command-lines.ts';

export const PROGRAM_KINDS = ['servers', 'formatters'] as const;

export type ProgramKind = (typeof PROGRAM_KINDS)[number];

/** A program as it is being typed. */
export interface ProgramForm {
  readonly kind: ProgramKind;
  readonly name: string;
  readonly files: string;
  readonly command: string;
}

export function isFilled({ name, files, command }: ProgramForm): boolean {
  return [name, files, command].some(text => text.trim() !== '');
}

export function isKindFull(tools: LanguageTools, kind: ProgramKind): boolean {
  return tools[kind].length >= LANGUAGE_PROGRAMS_PER_KIND_MAX;
}

export function isNameTaken(tools: LanguageTools, { kind, name }: ProgramForm): boolean {
  return tools[kind].some(({ id }) => id === name.trim());
}

/** Null while the form doesn't say enough, or what can't be. */
export function withProgram(tools: LanguageTools, form: ProgramForm): LanguageTools | null {
  const { kind, name, files } = form;
  const command = splitCommandLine(form.command);
  const extensions = files.split(/[\s,]+/).filter(Boolean);
  const program = {
    id: name.trim(),
    ...(command.length > 0 && { command }),
    extensions: extensions.map(extension => extension.replace(/^\.?/, '.')),
  };
  const changed = languageToolsSchema.safeParse({ ...tools, [kind]: [...tools[kind], program] });
  return changed.success ? changed.data : null;
}
