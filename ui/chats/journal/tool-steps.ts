/** What the journal says of calls of tools: their kind of work, their state, the lines they changed. */
import { pluralForm, uiLocale } from '../../../src/application/texts/language-forms.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import type { ToolOperation, ToolPart } from '../../../src/domain/chats/message-parts.ts';
import type { IconName } from '../../kit/icon-paths.ts';
import { diffLines } from '../tools/diff-lines.ts';
import { TOOL_KIND_ICONS } from '../tools/tool-kind-icons.ts';

export const JOURNAL_OPERATION_ICONS: Readonly<Record<ToolOperation, IconName>> = {
  ...TOOL_KIND_ICONS,
  search: 'search',
  list: 'folder',
};

export const JOURNAL_THUMBS_MAX = 3;

export interface LineCounts {
  readonly added: number;
  readonly removed: number;
}

export function journalOperation(tool: ToolPart): ToolOperation {
  return tool.operation ?? tool.kind;
}

function journalCountOperation(tool: ToolPart): ToolOperation | 'create' {
  const operation = journalOperation(tool);
  return operation === 'write' && tool.details.created ? 'create' : operation;
}

export function isActive({ status }: ToolPart): boolean {
  return status === 'running' || status === 'pending';
}

export function isTroubled({ status, details }: ToolPart): boolean {
  return status === 'error' || details.exitCode !== undefined;
}

/** In the order in which each was first done. */
export function countOperations(tools: readonly ToolPart[]) {
  const groups = [...Map.groupBy(tools, journalCountOperation)];
  return groups.map(([operation, { length }]) => ({ operation, count: length }));
}

/** "Read 3 files, ran 2 commands". */
export function batchTitle(t: Translator, tools: readonly ToolPart[]): string {
  const title = countOperations(tools)
    .map(({ operation, count }) =>
      t(`journal.op.${operation}.${pluralForm(t.language, count)}`, { count }),
    )
    .join(', ');
  return title.charAt(0).toLocaleUpperCase(uiLocale(t.language)) + title.slice(1);
}

export function diffLineCounts(diff = ''): LineCounts {
  const lines = diffLines(diff.split('\n'));
  return {
    added: lines.filter(({ kind }) => kind === 'added').length,
    removed: lines.filter(({ kind }) => kind === 'removed').length,
  };
}
