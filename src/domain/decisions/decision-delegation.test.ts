import { expect, test } from 'vitest';
import { answer, question } from '../../../test/support/records/chat-records.ts';
import type { QuestionItem } from '../chats/message-parts.ts';
import { decisionTranscript, parseAgentDecision } from './decision-delegation.ts';

const OPTIONS = ['Keep', 'Move (recommended)'].map(label => ({ label, description: '' }));
const ONE: QuestionItem = {
  header: '',
  question: 'Which?',
  options: OPTIONS,
  multiple: false,
  custom: false,
};
const MANY = { ...ONE, multiple: true };
const OWN = { ...ONE, custom: true };
const FREE = { ...ONE, options: [] };

const reply = (...answers: readonly unknown[]) => JSON.stringify({ answers, confidence: 1 });

test.each<[string, readonly QuestionItem[], string, readonly (readonly string[])[] | null]>([
  ['a label in other letters', [ONE], reply(['kEEP']), [['Keep']]],
  ['a label without its mark', [ONE], reply('move'), [['Move (recommended)']]],
  ['one choice where two were made', [ONE], reply(['Keep', 'Move']), [['Keep']]],
  [
    'each choice once',
    [MANY],
    reply(['Keep', 'keep', ' ', 'Move', 7]),
    [['Keep', 'Move (recommended)']],
  ],
  ['own words where they are allowed', [OWN, FREE], reply(['Both'], 'Why?'), [['Both'], ['Why?']]],
  ['no own words elsewhere', [ONE], reply(['Both']), null],
  ['no answer that lacks a question', [ONE, ONE], reply(['Keep']), null],
  ['the object among other words', [ONE], `So {it is}? No: ${reply(['Keep'])}`, null],
  ['the object between other words', [ONE], `Here:\n${reply(['Keep'])}\nDone.`, [['Keep']]],
  ['no list', [ONE], '[1]', null],
])('a reply is taken as %s', (_, questions, text, answers) => {
  expect(parseAgentDecision(text, questions)?.answers ?? null).toEqual(answers);
});

test.each([
  [0.6, 0.6],
  [7, 1],
  ['1', 0],
  [undefined, 0],
])('a confidence of %j counts as %d', (confidence, counted) => {
  const text = JSON.stringify({ answers: ['Keep'], confidence, reason: ` ${'x'.repeat(900)}` });
  expect(parseAgentDecision(text, [ONE])).toMatchObject({
    confidence: counted,
    reason: 'x'.repeat(600),
  });
});

test('the agent reads what was said, planned and decided, the newest where it is too long', () => {
  const steps = (['done', 'doing', 'skipped', 'todo'] as const).map(status => ({
    text: status,
    status,
  }));
  const messages = [
    question('a', ' Sort my files '),
    {
      ...answer('b', 'On it.'),
      parts: [
        { type: 'plan', id: 'p', steps },
        { type: 'text', id: 't', markdown: 'On it.' },
        {
          type: 'question',
          id: 'q',
          questions: [ONE, FREE],
          answers: [['Keep'], ['x', 'y']],
          askedAt: 1,
        },
        { type: 'question', id: 'r', questions: [ONE], answers: null, askedAt: 1 },
      ],
    },
  ] as const;
  const transcript = `User: Sort my files

Agent: On it.

Agent's plan:
- [x] done
- [~] doing
- [-] skipped
- [ ] todo

Earlier question: Which? / Which?
Answer: Keep / x, y`;
  expect(decisionTranscript(messages)).toBe(transcript);
  const long = decisionTranscript([question('c', 'x'.repeat(20_000)), ...messages]);
  expect(long).toHaveLength(12_002);
  expect(long.endsWith(transcript)).toBe(true);
});
