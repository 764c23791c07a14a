import { expect, test } from 'vitest';
import { answer } from '../../../test/support/records/chat-records.ts';
import { step } from '../../../test/support/records/message-parts.ts';
import { interruptMessage } from '../../domain/agent/interruption.ts';
import type { AssistantMessage } from '../../domain/chats/chat-records.ts';
import type { PermissionPart, ToolPart } from '../../domain/chats/message-parts.ts';
import { chatTasks } from './shell-tasks.ts';

test.each<[Partial<ToolPart>, AssistantMessage['status'], string]>([
  [{ status: 'running' }, 'awaiting', 'running'],
  [{ status: 'pending' }, 'done', 'stopped'],
  [{ status: 'completed' }, 'running', 'done'],
  [{ status: 'completed', details: { stopped: true } }, 'running', 'stopped'],
  [{ status: 'error', details: { error: 'Tool ABORTED' } }, 'done', 'stopped'],
  [{ status: 'error', details: { error: 'Tool ABORTED', stopped: false } }, 'done', 'error'],
])('a command that is %j in an answer that is %s counts as %s', (fields, status, expected) => {
  const message = { ...answer('a', ''), status, parts: [step('s', fields)] };
  expect(chatTasks([message], []).map(task => task.status)).toEqual([expected]);
});

const LEAVE: PermissionPart = {
  ...{ type: 'permission', id: 'p', action: 'Run', resource: '', detail: 'ls', kind: 'shell' },
  ...{ outsideSandbox: false, decision: null, note: '' },
};

test.each([
  { asked: 'once', cards: [LEAVE] },
  { asked: 'again', cards: [{ ...LEAVE, decision: 'once' } as const, LEAVE] },
])('a command whose leave is asked $asked is none yet', ({ cards }) => {
  const parts = [step('s', { status: 'running' }), ...cards];
  const waiting = { ...answer('a', ''), status: 'awaiting', parts } as const;
  expect(chatTasks([waiting], [])).toEqual([]);
  // Nobody can give it any more once the application has ended.
  expect(chatTasks([interruptMessage(waiting)], [])).toEqual([]);
});
