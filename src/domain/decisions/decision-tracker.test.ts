import { expect, test, vi } from 'vitest';
import { answer, chat, permission } from '../../../test/support/records/chat-records.ts';
import type { ChatRecord, DecisionRecord } from '../chats/chat-records.ts';
import type { MessagePart, QuestionPart } from '../chats/message-parts.ts';
import { DEFAULT_TASK_SETTINGS } from '../tasks/task-settings.ts';
import { DecisionTracker } from './decision-tracker.ts';

const AGENT = {
  kind: 'agent',
  agentId: 'lead',
  name: 'Lead',
  modelId: 'm',
  reasoningEffort: null,
} as const;
const { kind: _, ...DELEGATE } = AGENT;

test('what holds up a task comes first, then the oldest', () => {
  const { tracker, says } = trackedChat();
  says(
    question({ id: 'sub', askedAt: 1, subagent: 'Tester' }),
    question({ id: 'late', askedAt: 3 }),
    question({ id: 'early', askedAt: 2 }),
  );
  expect(tracker.list().map(({ id }) => id)).toEqual(['early', 'late', 'sub']);
});

test.each<[string, MessagePart, Partial<DecisionRecord>]>([
  [
    'the user answers',
    question({ answers: [['a', 'b'], ['c']] }),
    {
      outcome: 'answered',
      answer: ['a, b', 'c'],
      by: { kind: 'user' },
    },
  ],
  [
    'an agent answers',
    question({ answers: [['a']], answeredBy: AGENT }),
    {
      outcome: 'answered',
      answer: ['a'],
      by: AGENT,
      reason: 'as before',
    },
  ],
  [
    'the user skips it',
    question({ dismissed: true }),
    {
      outcome: 'dismissed',
      answer: [],
      by: { kind: 'user' },
    },
  ],
  ['nobody can answer', question({ expired: true }), { outcome: 'expired', answer: [], by: null }],
])('a question ends when %s', (_, ended, record) => {
  const { tracker, says, records } = trackedChat();
  says(question());
  tracker.setDelegation('q', { ...DELEGATE, status: 'thinking', reason: 'as before' });
  says(ended);
  says(ended);
  expect(tracker.list()).toEqual([]);
  expect(records).toMatchObject([{ id: 'q', chatTitle: 'chat', title: 'Which one?', ...record }]);
  expect('reason' in (records[0] ?? {})).toBe('reason' in record);
});

test('a permission ends with what the user chose', () => {
  const { tracker, says, records } = trackedChat();
  says(permission());
  const askedAt = tracker.get('p')?.askedAt;
  says(permission({ detail: 'more' }));
  expect(tracker.get('p')).toMatchObject({ askedAt, part: { detail: 'more' } });
  says(permission({ decision: 'chat' }));
  expect(records).toMatchObject([
    { kind: 'permission', title: 'Run', permission: 'chat', outcome: 'answered' },
  ]);
});

test('a question that leaves its message may come back while the chat works', () => {
  const { tracker, becomes, says, records } = trackedChat();
  says(question());
  says();
  expect(tracker.list()).toHaveLength(1);
  says(question());
  becomes({ status: 'done' });
  expect(tracker.list()).toHaveLength(1);
  becomes({ status: 'running' });
  says();
  becomes({ status: 'done' });
  expect(tracker.list()).toEqual([]);
  expect(records).toMatchObject([{ outcome: 'expired', by: null }]);
});

test('a chat that is put away asks nothing more; of a removed one nothing is remembered', () => {
  const { tracker, becomes, says, records } = trackedChat();
  says(question());
  becomes({ archivedAt: 1 });
  expect(records).toMatchObject([{ outcome: 'expired' }]);
  says(question());
  expect(tracker.list()).toEqual([]);

  becomes({ archivedAt: null, title: 'renamed' });
  says(question());
  expect(tracker.list()).toMatchObject([{ chatTitle: 'renamed' }]);
  tracker.removeChat('chat');
  says(question());
  expect(tracker.list()).toEqual([]);
  expect(records).toHaveLength(1);
});

test('text that is being written changes no decision', () => {
  const { says, changed } = trackedChat();
  says({ type: 'text', id: 't', markdown: 'a' }, question({ answers: [['a']] }));
  expect(changed).not.toHaveBeenCalled();
  says(question({ id: 'next' }));
  expect(changed).toHaveBeenCalledOnce();
});

test('requests of two servers are told apart, even with the same id', () => {
  const { tracker } = trackedChat();
  for (const id of ['one', 'two']) {
    const executionTarget = { kind: 'remote', connectionId: id, directory: '/srv' } as const;
    const settings = { ...DEFAULT_TASK_SETTINGS, executionTarget };
    tracker.updateChat(chat(id, { status: 'awaiting', settings }));
    tracker.updateMessage(id, { ...answer('m', ''), parts: [question()] });
  }
  expect(tracker.list().map(({ id }) => id)).toEqual(['one:q', 'two:q']);
});

function question(fields: Partial<QuestionPart> = {}): QuestionPart {
  const item = { header: ' ', question: 'There are two. Which one?', options: [] };
  return {
    type: 'question',
    id: 'q',
    questions: [{ ...item, multiple: false, custom: true }],
    answers: null,
    askedAt: 1,
    ...fields,
  };
}

/** A chat that works, with one answer of its agent. */
function trackedChat() {
  const changed = vi.fn();
  const records: DecisionRecord[] = [];
  const tracker = new DecisionTracker({ changed, ended: record => void records.push(record) });
  let record = chat('chat', { status: 'running' });
  tracker.updateChat(record);
  return {
    tracker,
    records,
    changed,
    says: (...parts: readonly MessagePart[]) =>
      tracker.updateMessage('chat', { ...answer('m', ''), parts }),
    becomes(fields: Partial<ChatRecord>) {
      record = { ...record, ...fields };
      tracker.updateChat(record);
    },
  };
}
