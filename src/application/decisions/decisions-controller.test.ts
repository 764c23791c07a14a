import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { chat, permission } from '../../../test/support/records/chat-records.ts';
import { server } from '../../../test/support/records/server.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { Decision } from '../../domain/decisions/decisions.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { DEFAULT_TASK_SETTINGS, type ExecutionTarget } from '../../domain/tasks/task-settings.ts';
import { DECISION_HOLD_MS } from './decisions-controller.ts';

const SERVER: ExecutionTarget = { kind: 'remote', connectionId: 's', directory: '/srv' };
const ASKED = { chatId: 'c', chatTitle: 'Trip', folder: '/work', askedAt: 0, subagent: null };
const REQUEST: Decision = { ...ASKED, id: 'p', kind: 'permission', part: permission() };
const QUESTION: Decision = {
  ...ASKED,
  id: 'q',
  kind: 'question',
  part: { type: 'question', id: 'q', questions: [], answers: null, askedAt: 0 },
  delegation: null,
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

async function open() {
  const window = await startScriptedWindow({
    'agent.answerPermission': undefined,
    'agent.answerQuestion': undefined,
    'agent.dismissQuestion': undefined,
    'decisions.delegate': undefined,
  });
  const { decisions, store } = window.app;
  return {
    ...window,
    decisions,
    store,
    sent: () => window.calls.filter(([method]) => /answer|dismiss|delegate/.test(method)),
    failure: () => store.get().ui.toast?.errorCode,
    connect: (status: 'connected' | 'connecting') =>
      store.patch({ remoteConnections: [server({ id: 's', name: 'Server', status })] }),
  };
}

test('a second answer while the first is on its way sends nothing; after a failure it does', async () => {
  const { decisions, hold, sent, failure } = await open();
  const settle = hold('agent.answerPermission');
  const both = [
    decisions.answerPermission('c', 'p', 'reject', 'not now'),
    decisions.answerPermission('c', 'p', 'once'),
  ];
  settle(new VerdalError('permission-request-stale'));
  expect(await Promise.all(both)).toEqual([false, false]);
  expect(failure()).toBe('permission-request-stale');
  expect(sent()).toEqual([['agent.answerPermission', ['c', 'p', 'reject', 'not now']]]);

  hold('agent.answerPermission')();
  expect(await decisions.answerPermission('c', 'p', 'once')).toBe(true);
  expect(sent()).toHaveLength(2);
});

test('the first held answer leaves when its time is over, and shows until it has arrived', async () => {
  const { decisions, store, hold, sent } = await open();
  const settle = hold('agent.answerQuestion');
  const answers = [['Rome', 'Oslo'], ['May']];
  decisions.answerDecision(QUESTION, { kind: 'question', answers });
  decisions.answerDecision(QUESTION, { kind: 'dismiss' });
  await vi.advanceTimersByTimeAsync(DECISION_HOLD_MS - 1);
  expect(sent()).toEqual([]);

  await vi.advanceTimersByTimeAsync(1);
  decisions.takeBackDecision('q');
  decisions.answerDecision(QUESTION, { kind: 'dismiss' });
  expect(store.get().decisionsHeld).toMatchObject([{ kind: 'answer', label: 'Rome, Oslo / May' }]);
  settle();
  await vi.advanceTimersByTimeAsync(DECISION_HOLD_MS);
  expect(store.get().decisionsHeld).toEqual([]);
  expect(sent()).toEqual([['agent.answerQuestion', ['c', 'q', answers]]]);
});

test('a held answer never leaves once it is taken back, or given anew in the chat', async () => {
  const { decisions, store, sent } = await open();
  decisions.answerDecision(QUESTION, { kind: 'dismiss' });
  decisions.answerDecision(REQUEST, { kind: 'permission', decision: 'chat' });
  decisions.takeBackDecision('q');
  await decisions.answerPermission('c', 'p', 'reject');
  expect(store.get().decisionsHeld).toEqual([]);
  await vi.advanceTimersByTimeAsync(DECISION_HOLD_MS);
  expect(sent()).toEqual([['agent.answerPermission', ['c', 'p', 'reject', '']]]);
});

test('held answers leave at once with the window, and no answer after that', async () => {
  const { app, decisions, sent } = await open();
  decisions.answerDecision(QUESTION, { kind: 'dismiss' });
  decisions.answerDecision(REQUEST, { kind: 'permission', decision: 'once' });
  app.dispose();
  expect(sent()).toHaveLength(2);
  expect(await decisions.dismissQuestion('c', 'other')).toBe(false);
  await vi.advanceTimersByTimeAsync(DECISION_HOLD_MS);
  expect(sent()).toHaveLength(2);
});

test('nothing is sent to a server that has gone, also while the answer was held', async () => {
  const { decisions, store, connect, sent, failure } = await open();
  const settings = { ...DEFAULT_TASK_SETTINGS, executionTarget: SERVER };
  store.patch({ chats: [chat('c', { settings })] });
  connect('connected');
  decisions.answerDecision({ ...QUESTION, executionTarget: SERVER }, { kind: 'dismiss' });
  connect('connecting');
  await vi.advanceTimersByTimeAsync(DECISION_HOLD_MS);
  expect(failure()).toBe('remote-server-disconnected');
  expect(store.get().decisionsHeld).toEqual([]);
  expect(await decisions.answerPermission('c', 'p', 'once')).toBe(false);
  expect(sent()).toEqual([]);
});

test.each([
  ['decision-permission-user-only', REQUEST],
  [
    'remote-decision-delegation-requires-server-authority',
    { ...QUESTION, executionTarget: SERVER },
  ],
])('what only the user may decide is not handed over: %s', async (code, decision) => {
  const { decisions, store, sent, failure } = await open();
  expect(await decisions.delegateDecision(decision, 'judge', true)).toBe(false);
  expect([failure(), sent(), store.get().settings.decisionAgents]).toEqual([code, [], {}]);
});

test.each([
  ['is remembered', undefined, { '/work': 'judge' }],
  ['gives way to one that the user chose meanwhile', 'other', { '/work': 'other' }],
  ['gives way to the wish for none', null, {}],
])('the agent that took a question %s', async (_, meanwhile, rules) => {
  const { decisions, store, answers } = await open();
  answers['decisions.delegate'] = () => {
    if (meanwhile !== undefined) decisions.setDecisionAgent('/work', meanwhile);
  };
  expect(await decisions.delegateDecision(QUESTION, 'judge', true)).toBe(true);
  expect(store.get().settings.decisionAgents).toEqual(rules);
});
