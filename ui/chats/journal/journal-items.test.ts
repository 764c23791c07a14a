import { expect, test } from 'vitest';
import { makeTranslator } from '../../../src/application/texts/translator.ts';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';
import { permission } from '../../../test/support/records/chat-records.ts';
import { file, step, thought, words } from '../../../test/support/records/message-parts.ts';
import { filesByTool, filesOfParts } from './journal-files.ts';
import {
  batchJournal,
  historyWithNotes,
  type JournalItem,
  splitJournalSummary,
} from './journal-items.ts';
import { batchTitle, diffLineCounts } from './tool-steps.ts';

const ids = (parts: readonly { readonly id: string }[]) => parts.map(({ id }) => id).join(' ');

function outline(items: readonly JournalItem[]): string {
  const drawn = items.map(item => {
    if (item.type === 'batch') return `[${ids(item.items)}]`;
    return item.type === 'attention-note' ? `(${item.id})` : item.id;
  });
  return drawn.join(' ');
}

test.each<[string, MessagePart[], string]>([
  [
    'steps, thoughts and what was allowed form one batch',
    [thought('a'), step('b'), permission({ id: 'c', decision: 'once' }), step('d')],
    '[a b c d]',
  ],
  ['words part two batches', [step('a'), words('b'), step('c')], '[a] b [c]'],
  [
    'a failure stands alone',
    [step('a'), step('b', { status: 'error' }), file('c'), step('d')],
    '[a] [b] c [d]',
  ],
  [
    'a request that is open, refused or expired is never folded away',
    [
      step('a'),
      permission({ id: 'b' }),
      permission({ id: 'c', decision: 'reject' }),
      permission({ id: 'd', decision: 'once', expired: true }),
    ],
    '[a] b c d',
  ],
  [
    'a file joins its steps unless it was handed over',
    [step('a'), file('b'), file('c', { sent: true }), file('d')],
    '[a b] c d',
  ],
])('%s', (_, parts, expected) => {
  expect(outline(batchJournal(parts))).toBe(expected);
});

test('a summary takes out the last words and what needs the user, and marks their places', () => {
  const summary = splitJournalSummary([
    words('intro'),
    step('read', { kind: 'read' }),
    permission({ id: 'expired', expired: true }),
    step('failed', { status: 'error' }),
    step('search', { kind: 'read', operation: 'search' }),
    step('again', { kind: 'read' }),
    file('result'),
    { type: 'plan', id: 'plan', steps: [] },
    words('end'),
  ]);
  expect(ids(summary.answer)).toBe('end');
  expect(ids(summary.attention)).toBe('expired failed plan');
  expect(ids(summary.files)).toBe('result');
  expect(summary.categories.map(({ operation, tools }) => `${operation}: ${ids(tools)}`)).toEqual([
    'read: read again',
    'search: search',
  ]);
  const marked = new Set(summary.attention.map(({ id }) => id));
  expect(outline(historyWithNotes(summary.history, marked))).toBe(
    'intro [read] (expired) (failed) [search again]',
  );
});

test('a file is shown once, with the last step that names it', () => {
  const naming = (id: string, ...files: string[]) => step(id, { details: { files } });
  const files = filesOfParts([
    file('old', { path: '/a' }),
    file('windows', { path: 'c:/work/B' }),
    file('other case', { path: '/A' }),
    file('new', { path: '/a' }),
  ]);
  const { byTool, loose } = filesByTool(
    [naming('first', '/a'), naming('second', '/a', 'C:\\Work\\b')],
    files,
  );
  expect([...byTool].map(([tool, made]) => [tool, ids(made)])).toEqual([['second', 'new windows']]);
  expect(ids(loose)).toBe('other case');
});

test.each([
  ['en', 'Read 2 files, created 1 file, ran 1 command'],
  ['ru', 'Прочитано 2 файла, создан 1 файл, выполнена 1 команда'],
] as const)('a batch is named by its counts (%s)', (language, title) => {
  const tools = [
    step('a', { kind: 'read' }),
    step('b', { kind: 'write', details: { created: true } }),
    step('c', { kind: 'read' }),
    step('d'),
  ];
  expect(batchTitle(makeTranslator(language), tools)).toBe(title);
});

test('changed lines are counted without the headers, also those that look like one', () => {
  const diff = '--- a/x.sql\n+++ b/x.sql\n@@ -1,2 +1,3 @@\n--- note\n+++ more\n+one\n same';
  expect(diffLineCounts(diff)).toEqual({ added: 2, removed: 1 });
});
