import { expect, test } from 'vitest';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import type { RemoteConnectionInfo } from '../../../domain/servers/remote-connections.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { RemoteAgentAuthority } from './agent-authority.ts';
import { RemoteAgentBindings } from './agent-bindings.ts';
import { RemoteAgentDecisions } from './agent-decisions.ts';
import type { RemoteBinding } from './journal-records.ts';

const PLACE = { connectionId: 'server', directory: '/srv/project' };
const BOUND: RemoteBinding = {
  ...PLACE,
  chatId: 'chat',
  sessionId: 'ses_1',
  environmentId: null,
  generation: 1,
};

function authorityOf(binding?: RemoteBinding) {
  const servers = new Map([['server', { id: 'server', status: 'connected' }]]);
  const settings: { now: TaskSettings } = {
    now: { ...DEFAULT_TASK_SETTINGS, executionTarget: { kind: 'remote', ...PLACE } },
  };
  const state = { bindings: new RemoteAgentBindings(), detached: new Map<string, string>() };
  if (binding) state.bindings.set(binding.chatId, binding);
  const authority = new RemoteAgentAuthority({
    store: { getChat: id => ({ id, settings: settings.now }) as ChatRecord },
    connections: {
      list: () => [...servers.values()] as RemoteConnectionInfo[],
      get: id => servers.get(id) as RemoteConnectionInfo,
      clients: () => Promise.reject(new Error('not asked for')),
    },
    state,
  });
  return { authority, servers, settings, state };
}

test('a chat is worked on only where it is bound', () => {
  const { authority, servers, settings, state } = authorityOf(BOUND);
  expect(authority.binding('chat')).toBe(BOUND);
  settings.now = {
    ...settings.now,
    executionTarget: { kind: 'remote', ...PLACE, environmentId: 'env' },
  };
  expect(() => authority.binding('chat')).toThrow('unknown-remote-session');
  expect(authority.orphan('chat')).toBe(false);
  servers.delete('server');
  expect(() => authority.binding('chat')).toThrow('remote-chat-server-removed');
  expect(authority.orphan('chat')).toBe(true);
  state.bindings.delete('chat');
  expect(() => authority.binding('chat')).toThrow('unknown-remote-session');
  state.detached.set('chat', 'server');
  expect(() => authority.binding('chat')).toThrow('remote-chat-server-removed');
});

test('what waited is overtaken by a stop, a lost server and a new binding', () => {
  const { authority, state } = authorityOf(BOUND);
  const epoch = authority.epoch('chat');
  authority.stop('chat');
  expect(() => authority.assertEpoch('chat', epoch)).toThrow('remote-operation-cancelled');
  authority.assertEpoch('chat', authority.epoch('chat'));

  const assertConnected = authority.connectionFence('server');
  assertConnected();
  authority.retainConnections(new Set());
  // It is connected again by now.
  expect(assertConnected).toThrow('remote-operation-cancelled');

  authority.assertCurrent({ ...BOUND, taskScopeId: 'other' });
  state.bindings.set('chat', { ...BOUND, generation: 2 });
  expect(() => authority.assertCurrent(BOUND)).toThrow('remote-binding-generation-changed');
});

test('an answer reaches only the request that the user saw', () => {
  const { authority, settings, state } = authorityOf(BOUND);
  const decisions = new RemoteAgentDecisions({
    binding: chatId => authority.binding(chatId),
    settings: () => settings.now,
  });
  const request = { id: 'per_1', patterns: ['touch a'] };
  const changed = { ...request, patterns: ['touch b'] };
  const failure = 'remote-decision-content-changed';
  decisions.observeDecision('chat', 'per_1', request);
  decisions.assertDecision('chat', 'per_1', { patterns: ['touch a'], id: 'per_1' });
  expect(() => decisions.observeDecision('chat', 'per_1', changed)).toThrow(failure);
  expect(() => decisions.assertDecision('chat', 'per_1', changed)).toThrow(failure);

  decisions.grant('chat', 'bash', ['touch a']);
  expect(decisions.granted('chat', 'bash', ['touch a'])).toBe(true);
  expect(decisions.granted('chat', 'bash', ['touch b'])).toBe(false);
  settings.now = { ...settings.now, approvals: 'always' };
  expect(decisions.granted('chat', 'bash', ['touch a'])).toBe(false);

  state.bindings.set('chat', { ...BOUND, sessionId: 'ses_2' });
  expect(() => decisions.assertDecision('chat', 'per_1', request)).toThrow(failure);
});

test('chats that share a scope come in the order in which they were first bound', () => {
  const bindings = new RemoteAgentBindings();
  const at = (chatId: string, generation: number) => ({ ...BOUND, chatId, generation });
  for (const id of ['a', 'b', 'c']) bindings.set(id, at(id, 1));
  bindings.set('a', at('a', 2));
  bindings.set('c', at('c', 2));
  bindings.set('b', at('b', 2));
  const chats = (generation: number, ...wanted: string[]) =>
    bindings.inScope(at('', generation), new Set(wanted)).map(({ chatId }) => chatId);
  expect(chats(2, 'c', 'b', 'a')).toEqual(['a', 'b', 'c']);
  expect(chats(2, 'c')).toEqual(['c']);
  expect(chats(1, 'a', 'b', 'c')).toEqual([]);
});
