/** What the engine writes into the output of a tool for the model, said anew for people. */
import { ownValue } from '../../../../shared/unknown-values.ts';
import { withLastLineStates, withoutTerminalCodes } from './terminal-codes.ts';

/** Codes that windows word in their own language. */
const DENIED = 'tool-denied-by-task-rules';
const REJECTED = 'tool-rejected-by-user';
const TRUNCATED = 'tool-output-truncated';

const DENIED_NOTE =
  'The user has specified a rule which prevents you from using this specific tool call.';
const REJECTED_NOTE = /^the user (?:has )?rejected permission to use this (?:specific )?tool call/i;

const TRUNCATED_NOTE =
  'The tool call succeeded but the output was truncated. Full output saved to: ';
const LEFT_OUT = /\.\.\.\d+ \w+ truncated\.\.\.\n\n$/;
/** Of a command the end is kept. */
const TRUNCATED_START = /^\.\.\.output truncated\.\.\.\n\nFull output saved to: .*/;

const SHELL_NOTE_START = '<shell_metadata>';
const SHELL_NOTE_END = '</shell_metadata>';
const NO_OUTPUT = '(no output)';

const MODEL_TAGS: Readonly<Record<string, RegExp>> = {
  task: /<\/?task(?:_result)?(?:\s[^<>]*)?>/g,
  skill: /<\/?(?:skill_content|skill_files|file)(?:\s[^<>]*)?>/g,
};

/** An output or an error. */
export function toolText(text: string): string {
  if (text.startsWith(DENIED_NOTE)) return DENIED;
  if (REJECTED_NOTE.test(text)) return REJECTED;
  const noteAt = text.lastIndexOf(TRUNCATED_NOTE);
  if (noteAt < 0 || text.slice(noteAt).split('\n').length > 2) {
    return text.replace(TRUNCATED_START, TRUNCATED);
  }
  return text.slice(0, noteAt).replace(LEFT_OUT, '') + TRUNCATED;
}

export interface ShellOutcome {
  readonly output: string;
  /** By the user, or because its time was over. */
  readonly stopped: boolean;
}

export function shellOutcome(rawOutput: string): ShellOutcome {
  const output = withLastLineStates(withoutTerminalCodes(rawOutput));
  const whole = output.trimEnd();
  const noteAt = whole.lastIndexOf(SHELL_NOTE_START);
  if (noteAt < 0 || !whole.endsWith(SHELL_NOTE_END)) {
    return { output: output === NO_OUTPUT ? '' : output, stopped: false };
  }
  const note = whole.slice(noteAt + SHELL_NOTE_START.length, -SHELL_NOTE_END.length).trim();
  const aborted = /aborted/i.test(note);
  const timedOut = /timed? ?out/i.test(note);
  const rest = whole.slice(0, noteAt).trimEnd();
  const shown = [
    rest === NO_OUTPUT ? '' : rest,
    aborted ? 'Команда остановлена.' : timedOut ? 'Команда остановлена по времени.' : note,
  ];
  return { output: shown.filter(Boolean).join('\n\n'), stopped: aborted || timedOut };
}

/** The result of a subagent or the text of a skill comes between tags that only the model reads. */
export function withoutModelTags(tool: string, output: string): string {
  const tags = ownValue(MODEL_TAGS, tool);
  return tags ? output.replace(tags, '').trim() : output;
}
