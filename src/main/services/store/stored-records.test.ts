import { expect, test } from 'vitest';
import {
  answer,
  chat,
  decisionRecord,
  question,
} from '../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import { scheduledTask } from '../../../../test/support/records/scheduled-task.ts';
import type { SubagentRecord } from '../../../domain/chats/chat-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';

const CHARGE = {
  sessionId: null,
  generationId: null,
  cost: null,
  promptTokens: 1,
  completionTokens: 1,
  at: 1,
};

test('chats come newest first, with their sessions, work and models', () => {
  const { store } = openedStore();
  const old = chat('old', { updatedAt: 1, status: 'running' });
  const settings = { ...DEFAULT_TASK_SETTINGS, modelId: 'm' };
  const archived = chat('archived', { updatedAt: 2, archivedAt: 2, settings });
  const waiting = chat('waiting', { updatedAt: 3, status: 'awaiting', settings });
  for (const each of [waiting, old, archived]) store.putChat(each, null);
  store.putChat({ ...old, updatedAt: 4 }, 'session');

  expect(store.listChats()).toEqual([{ ...old, updatedAt: 4 }, waiting, archived]);
  expect(store.busyChats().map(({ id }) => id)).toEqual(['old', 'waiting']);
  expect(store.chatModelIds()).toEqual(['m']);
  expect(store.getChat('archived')).toEqual(archived);
  expect(store.getChat('unknown')).toBeNull();
  expect(['old', 'archived', 'unknown'].map(id => store.sessionIdOf(id))).toEqual([
    'session',
    null,
    null,
  ]);
});

test('a message keeps its place, and a list that cannot be stored changes nothing', () => {
  const { store } = openedStore();
  const [a, b, c] = [question('a', 'one'), question('b', 'two'), question('c', 'three')];
  store.replaceMessages('chat', [c, b, a]);
  store.replaceMessages('chat', [b, a]);
  store.putMessage('chat', c);
  const rewritten = { ...b, text: 'new' };
  store.putMessage('chat', rewritten);
  store.putMessage('other', a);
  expect(() => store.replaceMessages('chat', [a, a])).toThrow('UNIQUE');
  expect(store.listMessages('chat')).toEqual([rewritten, a, c]);
});

test('charged answers are listed without what they say', () => {
  const { store } = openedStore();
  const usage = { inputTokens: 1, outputTokens: 2, cost: 0.5, pending: false };
  const charged = { ...answer('b', 'long'), usage };
  store.putMessage('chat', question('a', 'one', 10));
  store.putMessage('chat', charged);
  store.putMessage('chat', answer('c', 'free'));
  expect(store.usageTurns()).toEqual(new Map([['chat', [{ ...charged, parts: [] }]]]));
});

test('scheduled tasks are due from their time on while they are switched on', () => {
  const { store } = openedStore();
  const tasks = [
    scheduledTask('now', { updatedAt: 1, nextRunAt: 100 }),
    scheduledTask('earlier', { updatedAt: 2, nextRunAt: 50 }),
    scheduledTask('later', { updatedAt: 3, nextRunAt: 101 }),
    scheduledTask('never', { updatedAt: 4 }),
    scheduledTask('off', { updatedAt: 5, nextRunAt: 100, enabled: false }),
  ];
  for (const each of tasks) store.putScheduled(each);
  expect(store.dueScheduledIds(100)).toEqual(['earlier', 'now']);
  store.removeScheduled('off');
  store.removeScheduled('unknown');
  expect(store.listScheduled()).toEqual(tasks.slice(0, 4).toReversed());
  expect(store.getScheduled('now')).toEqual(tasks[0]);
  expect(store.getScheduled('off')).toBeNull();
});

test('sub-agents, decisions and charges come in the order of their times', () => {
  const { store } = openedStore();
  store.putSubagent('chat', subagent('second', 2));
  store.putSubagent('chat', subagent('first', 3));
  store.putSubagent('chat', subagent('first', 1));
  expect(store.listSubagents('chat').map(({ id }) => id)).toEqual(['first', 'second']);

  for (const endedAt of [1, 3, 2, 4]) {
    store.putDecision(decisionRecord(`at ${endedAt}`, 'chat', endedAt));
  }
  expect(store.listDecisions(2, 2).map(({ endedAt }) => endedAt)).toEqual([4, 3]);
  store.pruneDecisions(3);
  expect(store.listDecisions(0, 9).map(({ endedAt }) => endedAt)).toEqual([4, 3]);

  const charges = [
    { ...CHARGE, at: 2, cost: 1 },
    { ...CHARGE, at: 2, cost: 3 },
    { ...CHARGE, at: 1, cost: 2 },
  ];
  for (const charge of charges) store.addUsage('chat', charge);
  expect(store.listUsage('chat')).toEqual([charges[2], charges[0], charges[1]]);
});

test('a removed chat leaves nothing behind, a deleted one only what it had to send', () => {
  const { store, database } = openedStore();
  for (const id of ['gone', 'kept']) {
    store.setSetting(`messageQueue:${id}`, ['next']);
    store.putChat(chat(id), null);
    store.putMessage(id, question('a', 'text'));
    store.putSubagent(id, subagent('agent', 1));
    store.putDecision(decisionRecord(`of ${id}`, id, 1));
    store.addUsage(id, CHARGE);
  }
  store.removeChat('gone');
  store.removeChat('unknown');
  for (const table of ['messages', 'messages_search', 'subagents', 'decisions', 'usage']) {
    const left = database.prepare(`SELECT chat_id AS id FROM ${table}`).all();
    expect(left, table).toEqual([{ id: 'kept' }]);
  }
  expect(store.listChats()).toEqual([chat('kept')]);
  expect(store.settingKeys('messageQueue:')).toEqual(['messageQueue:kept']);

  store.putChat(chat('kept', { deletedAt: 5 }), null);
  expect(store.settingKeys('messageQueue:')).toEqual([]);
  expect(store.listMessages('kept')).toHaveLength(1);
});

function subagent(id: string, startedAt: number): SubagentRecord {
  return { id, title: id, agent: 'general', status: 'done', startedAt, endedAt: 9, messages: [] };
}
