import { expect, test } from 'vitest';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { OutboxJournal } from './outbox-journal.ts';

test('of damaged records the good ones are kept, without files and without chats that are gone', () => {
  const { store } = openedStore();
  const parts = [{ type: 'file', url: 'data:text/plain;base64,YQ==' }];
  const envelope = (chatId: string) => ({ chatId, connectionId: 'server', payload: { parts } });
  const intents = { a: 'oq_a', b: 'not an id', c: 'oq_c' };
  store.setSetting('remoteOutboxIntents', intents);
  store.setSetting('remoteOutboxEnvelopes', { a: envelope('here'), c: envelope('gone') });
  const { intents: kept, envelopes } = new OutboxJournal(store, chatId => chatId === 'here');
  expect([...kept]).toEqual([['a', 'oq_a']]);
  expect([...envelopes.keys()]).toEqual(['a']);
  expect(store.getSetting('remoteOutboxIntentsQuarantine', null)).toEqual(intents);
  expect(JSON.stringify(store.getSetting('remoteOutboxEnvelopes', null))).not.toContain('data:');
});
