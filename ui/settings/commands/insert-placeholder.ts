import { TASK_COMMAND_TEMPLATE_MAX } from '../../../src/shared/agent-options-schema.ts';

export type Placeholder = '$ARGUMENTS' | '$1' | '$2';

export interface Selection {
  readonly start: number;
  readonly end: number;
}

/**
 * Puts the placeholder in the place of the selected text, with blanks where it would run into what
 * stands around it: "$1" before a digit would be another one. Null when the template has no room.
 */
export function insertPlaceholder(
  template: string,
  placeholder: Placeholder,
  selection: Selection | null,
): { readonly template: string; readonly caret: number } | null {
  const start = Math.min(selection?.start ?? template.length, template.length);
  const end = Math.min(selection?.end ?? start, template.length);
  const before = template.slice(0, start);
  const after = template.slice(end);
  const runsOn = placeholder === '$ARGUMENTS' ? /^\w/ : /^\d/;
  const head = before + (/\S$/.test(before) ? ' ' : '') + placeholder;
  const changed = head + (runsOn.test(after) ? ' ' : '') + after;
  if (changed.length > TASK_COMMAND_TEMPLATE_MAX) return null;
  return { template: changed, caret: head.length };
}
