import { afterAll, expect, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { SignInDevice } from '../../../../test/support/sign-in-device.ts';
import type { IssuedCredential } from './device-credential.ts';

const router = await startStandInRouter();
afterAll(() => router[Symbol.asyncDispose]());

const ROUTER = 'https://router.test';
const issue = (): IssuedCredential => ({ routerUrl: ROUTER, ...router.issueKey() });

test('a key that was issued elsewhere signs this computer in', async () => {
  const device = new SignInDevice(router);
  const given = issue();
  await device.auth.adoptCredential(given);
  expect(device.auth.current()).toMatchObject({ kind: 'signed-in', routerUrl: ROUTER });
  const next = new SignInDevice(router, { folder: device.folder });
  await next.auth.restore();
  expect(next.auth.key()).toBe(given.key);

  await device.auth.adoptCredential(given);
  await expect(device.auth.adoptCredential(issue())).rejects.toThrow(
    'remote-router-unlink-required',
  );
  expect(device.auth.key()).toBe(given.key);
});

test.each([
  ['an address without encryption', { routerUrl: 'http://router.test' }],
  ['an address with a query', { routerUrl: `${ROUTER}/?a=1` }],
  ['an address with a password', { routerUrl: 'https://ann:secret@router.test' }],
  ['a key of another form', { key: 'sk-12345678901234567890' }],
  ['the id of another key', { keyId: '0b9d7a1c-52e4-4f0a-9c3b-1234567890ab' }],
  ['no e-mail', { user: { name: 'Ann', email: ' ' } }],
])('%s is no enrolment', async (_, fault) => {
  const device = new SignInDevice(router);
  const adopted = device.auth.adoptCredential({ ...issue(), ...fault });
  await expect(adopted).rejects.toThrow('remote-router-invalid-enrollment');
  expect(device).toMatchObject({ states: [], keepsKey: false });
});

test('a refusal of the key that is being replaced does not end the sign-in', async () => {
  const device: SignInDevice = new SignInDevice(router, {
    reached: wait => (wait === 'sealing' ? device.auth.expire('revoked') : undefined),
  });
  await device.auth.adoptCredential(issue());
  router.revokeKeys();
  const fresh = issue();
  await device.auth.adoptCredential(fresh, true);
  expect(device.auth.key()).toBe(fresh.key);
  expect(device.states.map(({ kind }) => kind)).toEqual(['signed-in', 'signed-in']);
  await device.auth.expire('revoked');
  expect(device.auth.current()).toMatchObject({ kind: 'expired', reason: 'revoked' });
});
