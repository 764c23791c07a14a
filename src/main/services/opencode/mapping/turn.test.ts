import { expect, onTestFinished, test } from 'vitest';
import type { MessagePart } from '../../../../domain/chats/message-parts.ts';
import { forgetSecret, rememberSecret } from '../../log/secrets.ts';
import { type EnginePart, enginePart } from '../engine-records.ts';
import { answersTo, context, partsOf, recorded } from './fixtures/recorded-session.ts';
import { mapPermission } from './permission.ts';
import { mapQuestion } from './question.ts';
import { mapTurn, type TurnExtras } from './turn.ts';
import type { TurnCard } from './turn-cards.ts';

const EXTRAS: TurnExtras = {
  plan: null,
  permissions: [],
  status: 'done',
  usage: null,
  error: null,
  knownFiles: new Set(),
};

const cards: readonly TurnCard[] = [
  ...recorded.permissions.map(request => ({
    part: mapPermission(request, context),
    callID: request.callID,
  })),
  ...recorded.questions.map(request => ({
    part: mapQuestion(request, 0),
    callID: request.tool.callID,
  })),
];

test('a task that ran in the engine reads as what the agent said, did and asked, in its order', () => {
  const turn = mapTurn(answersTo('Sort my notes'), partsOf, context, {
    ...EXTRAS,
    planFromSteps: true,
    permissions: cards,
  });
  expect(turn).toMatchObject({ id: 'msg_5', createdAt: 1700000002805, modelId: 'm' });
  expect(turn?.contextTokens).toBe(3102);
  expect(turn?.parts.map(outline)).toEqual([
    'plan: Read done, Sort doing',
    'reasoning: I look first.',
    'text: I read the notes.',
    'tool: read',
    'question: Which order?',
    'tool: write',
    'file: created /home/vera/notes/sorted.txt',
    'tool: write',
    'file: modified /home/vera/notes/notes.txt',
    'tool: shell',
    'permission: wc -l sorted.txt > count.txt',
    'file: created /home/vera/notes/count.txt',
    'recap: The notes are sorted. [Undo it]',
    'text: Done.',
    // Asked by a call of another turn.
    'permission: sleep 30',
  ]);
});

test('a turn that failed keeps the size of the context from the message before', () => {
  const messages = [...answersTo('Sort my notes'), ...answersTo('Go on')];
  expect(mapTurn(messages, partsOf, context, EXTRAS)?.contextTokens).toBe(3102);
  expect(mapTurn([], partsOf, context, EXTRAS)).toBeNull();
});

test('a file that a command removed is no file that the agent made', () => {
  const paths = ['old.txt', 'kept.txt', 'new.txt'].map(name => `/guest/notes/${name}`);
  const patch = enginePart({ ...HEADER, type: 'patch', files: paths });
  const answers = answersTo('Go on').map(answer => ({ ...answer, path: { root: '/guest' } }));
  const diffs = [
    { file: 'notes/old.txt', status: 'deleted' },
    { file: 'notes/kept.txt', status: 'modified' },
  ];
  const request = { ...HEADER, role: 'user', time: { created: 0 }, summary: { diffs } } as const;
  const turn = mapTurn(answers, () => [patch], context, { ...EXTRAS, request });
  expect(turn?.parts.map(outline)).toEqual([
    'file: modified /home/vera/notes/kept.txt',
    'file: created /home/vera/notes/new.txt',
  ]);
});

test('a file that the agent names from its folder gets its whole path, and one card', () => {
  const done = { status: 'completed', time: { start: 0, end: 1 } };
  const parts = [
    toolCall('write', 'one', { ...done, input: { filePath: './plan.md' } }),
    enginePart({ ...HEADER, type: 'patch', files: ['/guest/notes/plan.md'] }),
    toolCall('host_ui_send_file', 'two', { ...done, input: { path: '../list.md' } }),
  ];
  const path = { root: '/', cwd: '/guest/notes' };
  const answers = answersTo('Go on').map(answer => ({ ...answer, path }));
  expect(mapTurn(answers, () => parts, context, EXTRAS)?.parts).toMatchObject([
    { type: 'tool', details: { files: ['/home/vera/notes/plan.md'] } },
    { type: 'file', path: '/home/vera/notes/plan.md' },
    { type: 'file', path: '/home/vera/list.md', sent: true },
  ]);
});

test('a card shows once, behind its call also while that shows nothing itself', () => {
  const [card] = cards;
  const parts = [
    toolCall('host_ui_recap', 'call_1', { status: 'running', time: { start: 0 } }),
    text('Then'),
  ];
  const turn = mapTurn(answersTo('Go on'), () => parts, context, {
    ...EXTRAS,
    permissions: card ? [card, card] : [],
  });
  expect(turn?.parts.map(({ type }) => type)).toEqual(['permission', 'text']);
});

test('a text is masked again once a secret in it is known, and its growing end is masked early', () => {
  const parts = [text('the word is swordfish'), text('the word is sword')];
  const [answer] = answersTo('Go on');
  if (!answer) throw new Error('the recording has no such answer');
  const streaming = { ...answer, time: { created: 0 } };
  const words = () =>
    mapTurn([streaming], () => parts, context, EXTRAS)?.parts.map(part =>
      part.type === 'text' ? part.markdown : part.type,
    );
  expect(words()).toEqual(['the word is swordfish', 'the word is sword']);
  rememberSecret('swordfish');
  onTestFinished(() => forgetSecret('swordfish'));
  expect(words()).toEqual(['the word is ***', 'the word is ***']);
});

test('a step that was mapped before follows what has become known since', () => {
  const time = { start: 0, end: 1 };
  const input = { path: '/guest/notes/plan.xlsx', command: 'open swordfish' };
  const parts = [
    toolCall('docs_xlsx_write', 'call', { status: 'completed', input, time }),
    enginePart({ ...HEADER, type: 'patch', files: ['/guest/notes/list.txt'] }),
  ];
  const knownFiles = new Set<string>();
  const shown = () => mapTurn(answersTo('Go on'), () => parts, context, { ...EXTRAS, knownFiles });
  expect(JSON.stringify(shown())).toMatch(/open swordfish.*"created".*"created"/);
  rememberSecret('swordfish');
  onTestFinished(() => forgetSecret('swordfish'));
  knownFiles.add('/home/vera/notes/plan.xlsx').add('/home/vera/notes/list.txt');
  expect(JSON.stringify(shown())).toMatch(/open \*\*\*.*"modified".*"modified"/);
});

test('what only the agent is to read, and what says nothing, is left out', () => {
  const parts = [text(' \n'), text('note', { synthetic: true })];
  expect(mapTurn(answersTo('Go on'), () => parts, context, EXTRAS)?.parts).toEqual([]);
});

function outline(part: MessagePart): string {
  const words: string = (() => {
    switch (part.type) {
      case 'text':
      case 'reasoning':
        return part.markdown;
      case 'plan':
        return part.steps.map(step => `${step.text} ${step.status}`).join(', ');
      case 'tool':
        return part.kind;
      case 'file':
        return `${part.change} ${part.path}`;
      case 'permission':
        return part.detail;
      case 'question':
        return part.questions.map(({ question }) => question).join();
      case 'recap':
        return `${part.recap} [${part.actions.map(({ label }) => label).join()}]`;
      default:
        return '';
    }
  })();
  return `${part.type}: ${words}`;
}

function text(words: string, more: object = {}): EnginePart {
  return enginePart({ ...HEADER, type: 'text', text: words, ...more });
}

function toolCall(tool: string, callID: string, state: object): EnginePart {
  return enginePart({ ...HEADER, type: 'tool', tool, callID, state });
}

const HEADER = { id: 'part', sessionID: 'session', messageID: 'message' };
