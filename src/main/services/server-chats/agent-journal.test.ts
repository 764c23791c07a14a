import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type ExecutionTarget,
} from '../../../domain/tasks/task-settings.ts';
import { Store } from '../store/store.ts';
import { RemoteAgentJournal } from './agent-journal.ts';

const SERVER = 'a'.repeat(24);
const DIGEST = '0'.repeat(64);

function chatOn(id: string, place: Partial<ExecutionTarget> = {}): ChatRecord {
  const executionTarget = {
    kind: 'remote',
    connectionId: SERVER,
    directory: '/srv/project',
    ...place,
  } as ExecutionTarget;
  return {
    id,
    title: id,
    createdAt: 1,
    updatedAt: 1,
    pinned: false,
    folder: null,
    status: 'idle',
    settings: { ...DEFAULT_TASK_SETTINGS, executionTarget },
  };
}

function bindingOf(chatId: string) {
  return {
    chatId,
    connectionId: SERVER,
    sessionId: `ses_${chatId}`,
    directory: '/srv/project',
    environmentId: null,
    generation: 1,
  };
}

test('a new chat, its binding and the end of its request land together or not at all', () => {
  using store = closing(new Store(temporaryFolder()));
  const journal = new RemoteAgentJournal(store.value);
  journal.createIntents.set('settings', { requestId: 'create_1' });
  journal.save();
  const bind = (finalize: () => void) =>
    journal.bindChat(chatOn('one'), bindingOf('one'), {
      kind: 'create',
      key: 'settings',
      finalize,
    });

  expect(() =>
    bind(() => {
      throw new Error('disk full');
    }),
  ).toThrow('disk full');
  for (const seen of [journal, new RemoteAgentJournal(store.value)]) {
    expect([seen.bindings.size, seen.createIntents.size]).toEqual([0, 1]);
  }
  expect(store.value.getChat('one')).toBeNull();

  bind(() => store.value.setSetting('finished', true));
  for (const seen of [journal, new RemoteAgentJournal(store.value)]) {
    expect(seen.bindings.get('one')).toEqual(bindingOf('one'));
    expect(seen.createIntents.size).toBe(0);
  }
  expect(store.value.sessionIdOf('one')).toBe('ses_one');
});

test('damaged records cost nothing but themselves', () => {
  using store = closing(new Store(temporaryFolder()));
  const { value: profile } = store;
  const stored = {
    remoteSessionBindings: [bindingOf('kept'), { ...bindingOf('broken'), generation: 'x' }],
    remoteDeliveries: {
      kept: { messageId: 'msg_1', digest: DIGEST, createdAt: 1, state: 'accepted', later: true },
      broken: { messageId: 'msg_1' },
    },
    remoteForkIntents: {
      fork: { requestId: 'fork_1', sourceEnvironmentId: 'env', phase: 'forking' },
    },
    remoteDetachedChats: { detached: SERVER },
  };
  for (const [key, value] of Object.entries(stored)) profile.setSetting(key, value);
  for (const id of ['kept', 'broken', 'detached']) profile.putChat(chatOn(id), `ses_${id}`);
  profile.putChat(chatOn('managed', { environmentId: 'env' }), 'ses_managed');

  const journal = new RemoteAgentJournal(profile);
  expect(journal.quarantined).toEqual(['remoteSessionBindings', 'remoteDeliveries']);
  expect([...journal.bindings.values()]).toEqual([bindingOf('kept'), bindingOf('broken')]);
  expect([...journal.delivery]).toEqual([
    ['kept', { messageId: 'msg_1', digest: DIGEST, createdAt: 1, state: 'accepted' }],
  ]);
  expect(journal.forkIntents.get('fork')?.phase).toBe('unknown');
  expect(profile.getSetting('remoteAgentJournalQuarantine', null)).toMatchObject(stored);
  expect(new RemoteAgentJournal(profile).quarantined).toEqual([]);
});

function closing(value: Store) {
  return { value, [Symbol.dispose]: () => value.close() };
}
