import { expect, test } from 'vitest';
import {
  accountBindingIdentity,
  accountProfileId,
  parseServerBindingKey,
  serverBindingKey,
} from './account-identity.ts';

const SERVER = '0B9D7A1C-52e4-4f0a-9c3b-1234567890AB';

test('an account is the same however its address and e-mail were typed', () => {
  const id = accountProfileId('https://router.test:8443', 'ann@mail.test');
  // Folders on disk have this name: it must never change.
  expect(id).toBe('ed793281fd7cdb151c48d245');
  expect(accountProfileId(' https://router.test:8443// ', ' Ann@Mail.test ')).toBe(id);
  expect(accountProfileId('https://other.test', 'ann@mail.test')).not.toBe(id);
});

test('the key of an enrolled server tells its account and the server', () => {
  const identity = accountBindingIdentity('https://router.test:8443/', 'Ann@mail.test ');
  expect(identity).toBe('https://router.test:8443:ann@mail.test');
  const key = serverBindingKey(identity, SERVER);
  expect(parseServerBindingKey(key)).toEqual({ identity, serverId: SERVER });
  for (const text of [key.slice(0, -1), `:${SERVER}`, `${key} `]) {
    expect(parseServerBindingKey(text)).toBeNull();
  }
});
