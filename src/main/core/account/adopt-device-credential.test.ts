import { afterAll, expect, test, vi } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { SignInDevice } from '../../../../test/support/sign-in-device.ts';
import type { IssuedCredential } from '../../services/account/device-credential.ts';
import { RouterClient } from '../../services/router/router-client.ts';
import { adoptDeviceCredential } from './adopt-device-credential.ts';

const router = await startStandInRouter();
afterAll(() => router[Symbol.asyncDispose]());
const client = new RouterClient({ baseUrl: router.url });

const ROUTER = 'https://router.test';
const issue = (): IssuedCredential => ({ routerUrl: ROUTER, ...router.issueKey() });

test('a web client signs its host in, and later keys of the account are not kept beside the first', async () => {
  const { auth, adopt, change } = host();
  const first = issue();
  expect(await adopt(first)).toBe('adopted');
  expect(change).toHaveBeenCalledWith({ routerUrl: ROUTER });

  expect(await adopt(first)).toBe('kept');
  await expect(client.key(first.key)).resolves.toMatchObject({ id: first.keyId });
  const surplus = issue();
  expect(await adopt(surplus)).toBe('kept');
  await expect(client.key(surplus.key)).rejects.toMatchObject({ status: 401 });
  const stranger = { ...issue(), user: { name: 'Bob', email: 'bob@example.org' } };
  await expect(adopt(stranger)).rejects.toThrow('host-credential-account-mismatch');
  expect(auth.key()).toBe(first.key);
});

test('a key that the router refuses gives way to that of a web client', async () => {
  const { auth, adopt, states } = host();
  await adopt(issue());
  router.revokeKeys();
  const fresh = issue();
  expect(await adopt(fresh)).toBe('adopted');
  expect(auth.key()).toBe(fresh.key);
  expect(states.map(({ kind }) => kind)).toEqual(['signed-in', 'signed-in']);
});

function host() {
  const { auth, states } = new SignInDevice(router);
  const account = { auth, clientFor: () => client };
  const change = vi.fn();
  const settings = { queued: async <T>(action: () => T | PromiseLike<T>) => action(), change };
  const adopt = (credential: IssuedCredential) =>
    adoptDeviceCredential(account, settings, credential);
  return { auth, states, adopt, change };
}
