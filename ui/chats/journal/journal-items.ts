/** How the parts of an answer are folded into lines, and what a summary puts first. */
import { isOpenQuestion } from '../../../src/domain/chats/chat-rules.ts';
import type {
  FilePart,
  MessagePart,
  ToolOperation,
  ToolPart,
} from '../../../src/domain/chats/message-parts.ts';
import { filesOfParts } from './journal-files.ts';
import { journalOperation } from './tool-steps.ts';

/** A run of steps with no words between them. */
export interface Batch {
  readonly type: 'batch';
  readonly id: string;
  readonly tools: readonly ToolPart[];
  readonly items: readonly MessagePart[];
}

/** Marks the place in the history of a part that a summary shows further up. */
interface Note {
  readonly type: 'attention-note';
  readonly id: string;
  readonly part: MessagePart;
}

export type JournalItem = MessagePart | Batch | Note;

export interface Category {
  readonly operation: ToolOperation;
  readonly tools: readonly ToolPart[];
}

export interface Summary {
  readonly answer: readonly MessagePart[];
  readonly attention: readonly MessagePart[];
  readonly files: readonly FilePart[];
  readonly history: readonly MessagePart[];
  readonly categories: readonly Category[];
}

const NO_HISTORY: readonly MessagePart['type'][] = ['proposal', 'widget', 'file', 'plan'];

export function batchJournal(parts: readonly MessagePart[]): readonly JournalItem[] {
  const items: JournalItem[] = [];
  let batch: (Batch & { tools: ToolPart[]; items: MessagePart[] }) | null = null;
  for (const part of parts) {
    const isByProduct = batch !== null && part.type === 'file' && !part.sent;
    if (!isStep(part) && !isByProduct) {
      batch = null;
      items.push(part);
      continue;
    }
    // A failure stands alone: among other steps nobody would see it.
    const failed = part.type === 'tool' && part.status === 'error';
    if (batch === null || failed) {
      batch = { type: 'batch', id: `batch:${part.id}`, tools: [], items: [] };
      items.push(batch);
    }
    batch.items.push(part);
    if (part.type === 'tool') batch.tools.push(part);
    if (failed) batch = null;
  }
  return items;
}

export function splitJournalSummary(parts: readonly MessagePart[]): Summary {
  const lastTool = parts.findLastIndex(part => part.type === 'tool');
  const isAnswer = (part: MessagePart, index: number) => part.type === 'text' && index > lastTool;
  const completed = parts.filter(part => part.type === 'tool').filter(isCompleted);
  return {
    answer: parts.filter(isAnswer),
    attention: parts.filter(deservesAttention),
    files: filesOfParts(parts),
    history: parts.filter(
      (part, index) => !NO_HISTORY.includes(part.type) && !isAnswer(part, index),
    ),
    categories: [...Map.groupBy(completed, journalOperation)].map(([operation, tools]) => ({
      operation,
      tools,
    })),
  };
}

export function historyWithNotes(
  history: readonly MessagePart[],
  attentionIds: ReadonlySet<string>,
): readonly JournalItem[] {
  const items: JournalItem[] = [];
  let from = 0;
  for (const [index, part] of history.entries()) {
    if (!attentionIds.has(part.id)) continue;
    items.push(...batchJournal(history.slice(from, index)));
    items.push({ type: 'attention-note', id: part.id, part });
    from = index + 1;
  }
  return [...items, ...batchJournal(history.slice(from))];
}

function isStep(part: MessagePart): boolean {
  if (part.type !== 'permission') return part.type === 'tool' || part.type === 'reasoning';
  return (part.decision === 'once' || part.decision === 'chat') && !part.expired;
}

function isCompleted({ status }: ToolPart): boolean {
  return status === 'completed';
}

function deservesAttention(part: MessagePart): boolean {
  switch (part.type) {
    case 'proposal':
    case 'widget':
    case 'plan':
      return true;
    case 'tool':
      return !isCompleted(part);
    case 'permission':
      return part.decision === null || part.decision === 'reject';
    default:
      return isOpenQuestion(part);
  }
}
