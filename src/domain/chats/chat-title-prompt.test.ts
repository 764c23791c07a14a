import { expect, test } from 'vitest';
import { answer, question } from '../../../test/support/records/chat-records.ts';
import type { AssistantMessage, MessageRecord, UserMessage } from './chat-records.ts';
import {
  chatTitleFrom,
  chatTitlePrompt,
  firstExchange,
  keepsTaskTitle,
} from './chat-title-prompt.ts';

const asked = (text: string, fields: Partial<UserMessage> = {}): UserMessage => ({
  ...question(text, text),
  ...fields,
});

const answered = (markdown: string, fields: Partial<AssistantMessage> = {}): AssistantMessage => ({
  ...answer(markdown, markdown),
  ...fields,
});

test.each<[string, readonly MessageRecord[], readonly [string, string, string] | null]>([
  [
    'all replies of a turn are its answer',
    [asked('a'), answered(' one '), answered(''), answered('two'), asked('b'), answered('three')],
    ['a', 'a', 'one\n\ntwo'],
  ],
  [
    'a turn that failed leaves the next one to tell',
    [asked('a'), answered('half', { status: 'error' }), asked('b'), answered('whole')],
    ['a', 'b', 'whole'],
  ],
  [
    'a summary is neither asked nor answered',
    [asked('a'), asked('', { compaction: 'auto' }), answered('sum', { summary: true })],
    null,
  ],
  ['an answer that goes on is none', [asked('a'), answered('x', { status: 'running' })], null],
])('the first exchange: %s', (_, feed, expected) => {
  const exchange = firstExchange(feed);
  expect(exchange && [exchange.firstRequest, exchange.question, exchange.answer]).toEqual(expected);
});

test('the prompt holds the beginnings of long texts, and says when there was none', () => {
  const exchange = {
    firstRequest: '',
    question: ' ',
    answer: `${'a'.repeat(1498)}😀${'b'.repeat(9)}`,
  };
  const lines = chatTitlePrompt(exchange).split('\n');
  expect(lines.slice(3)).toEqual([
    '',
    '<request>',
    '(files without text)',
    '</request>',
    '',
    '<answer>',
    `${'a'.repeat(1498)}…`,
    '</answer>',
  ]);
});

test.each([
  ['Название: «отчёт за май».', 'Отчёт за май'],
  ['\n', null],
])('the answer %j gives the title %j', (answer, title) => {
  expect(chatTitleFrom(answer)).toBe(title);
});

test.each([
  ['Новая задача', { kind: 'untitled' }, true],
  ['Новая задача', null, false],
  ['Count the files.', null, true],
  ['Files', null, false],
] as const)(
  'a chat called %j with the label %j may be named: %j',
  (title, titleLabel, expected) => {
    expect(keepsTaskTitle({ title, titleLabel }, 'Count the files. Then stop.')).toBe(expected);
  },
);
