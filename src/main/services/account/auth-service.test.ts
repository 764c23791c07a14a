import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { SignInDevice, testVault } from '../../../../test/support/sign-in-device.ts';
import { atomicTemporaryOf, type writeFileAtomic } from '../../../shared/node/atomic-write.ts';
import type { AuthService } from './auth-service.ts';
import { pkceChallenge } from './pkce.ts';

const router = await startStandInRouter();
afterAll(() => router[Symbol.asyncDispose]());

/** Called while the key's file is about to take its place, and when it has. */
let fileReached = (_: string): void => {};
beforeEach(() => {
  fileReached = () => {};
});
vi.mock(import('../../../shared/node/atomic-write.ts'), async original => {
  const actual = await original();
  const write: typeof writeFileAtomic = async (path, data, options) => {
    const beforeRename = async () => {
      fileReached('file written');
      await options?.beforeRename?.();
    };
    await actual.writeFileAtomic(path, data, { ...options, beforeRename });
    fileReached('file in place');
  };
  return { ...actual, writeFileAtomic: write };
});

test('the challenge is the one of the published example', () => {
  expect(pkceChallenge('dBjftJeZ4CVP-mB92K27uhbUJU1p1r_wW1gFWFOEjXk')).toBe(
    'E9Melhoa2OwvFrEMTJguCHaoeK1t8URWbuGJSstw-cM',
  );
});

test('a sign-in outlives the application until the router refuses its key', async () => {
  const device = new SignInDevice(router);
  const state = await device.auth.signIn(router.url);
  const key = device.auth.key() ?? '';
  expect(state).toEqual({
    kind: 'signed-in',
    routerUrl: router.url,
    user: { name: 'Vera Test', email: 'vera@example.org' },
    keyLabel: `${key.slice(0, 5)}…${key.slice(-4)} · Tarn Verdal — desk`,
  });
  expect(await device.goodKeys()).toEqual([key]);
  expect(statSync(device.keyFile).mode & 0o777).toBe(0o600);
  expect(readFileSync(device.keyFile, 'latin1')).not.toContain(key.slice(8, 20));

  const { folder } = device;
  router.cause({ path: '/v1/key', status: 503 });
  const offline = new SignInDevice(router, { folder });
  expect(await offline.auth.restore()).toEqual(state);
  await vi.waitFor(() => expect(offline.log.join()).toContain('not verified'));
  expect(offline.auth.key()).toBe(key);

  router.revokeKeys();
  const refused = new SignInDevice(router, { folder });
  await refused.auth.restore();
  await vi.waitFor(() => expect(refused.auth.current().kind).toBe('expired'));
  expect(refused).toMatchObject({ keepsKey: false });
  expect(refused.auth.key()).toBeUndefined();
});

const interruptions = {
  cancel: (auth: AuthService) => auth.cancelSignIn(),
  'sign out': (auth: AuthService) => auth.signOut(),
  'sign in again': (auth: AuthService) => auth.signIn(router.url),
};
const waits = [
  'browser',
  'exchange',
  'issued',
  'keyring',
  'sealing',
  'file written',
  'file in place',
];
const interrupted = waits.flatMap(wait =>
  Object.entries(interruptions).map(([name, interrupt]) => ({ name, wait, interrupt })),
);

test.each(interrupted)(
  '$name at the wait "$wait": no key stays good unused',
  async ({ name, wait, interrupt }) => {
    let later: unknown;
    const reached = (place: string) => {
      if (place === wait) later ??= Promise.resolve(interrupt(device.auth));
    };
    fileReached = reached;
    const device: SignInDevice = new SignInDevice(router, { reached });
    expect(await device.auth.signIn(router.url)).toEqual({
      kind: 'signed-out',
      routerUrl: router.url,
    });
    expect(later).toBeDefined();
    await later;
    const signsInAgain = name === 'sign in again';
    expect(device.auth.current().kind).toBe(signsInAgain ? 'signed-in' : 'signed-out');
    expect(device.keepsKey).toBe(signsInAgain);
    const held = device.auth.key();
    expect(await device.goodKeys()).toEqual(held ? [held] : []);
  },
);

test('a cancel that comes while signing out leaves nobody signed in without a key', async () => {
  const device: SignInDevice = new SignInDevice(router, {
    reached: wait => (wait === 'revocation' ? device.auth.cancelSignIn() : undefined),
  });
  await device.auth.signIn(router.url);
  expect(await device.auth.signOut()).toMatchObject({ kind: 'signed-out' });
  expect(await device.goodKeys()).toEqual([]);
});

test.each([
  ['a code is being exchanged', 'issued', (auth: AuthService) => auth.signIn(router.url)],
  ['the keyring stays locked', 'sealing', (auth: AuthService) => auth.signIn(router.url)],
  ['the user signs out', 'revocation', (auth: AuthService) => auth.signOut()],
])('an application that quits while %s leaves no key behind', async (_, wait, begin) => {
  const quits = Promise.withResolvers<void>();
  const device: SignInDevice = new SignInDevice(router, {
    reached(place) {
      if (place === wait) quits.resolve();
      return place === 'sealing' && wait === 'sealing' ? new Promise(() => {}) : undefined;
    },
  });
  if (wait === 'revocation') await device.auth.signIn(router.url);
  begin(device.auth);
  await quits.promise;
  await device.auth.close();
  expect(await device.goodKeys()).toEqual([]);
});

test('without a safe keyring no key is kept, and one that could not be revoked is revoked later', async () => {
  const vault = {
    ...testVault(),
    isAvailable: async () => false,
    unavailableReason: async () => 'sign-in-secure-storage-required',
  };
  const device = new SignInDevice(router, { vault });
  router.cause({ path: '/app/v1/key', status: 503 });
  expect(await device.auth.signIn(router.url)).toMatchObject({ kind: 'signed-out' });
  expect(device.log).toContain('sign-in exchange failed: sign-in-secure-storage-required');
  expect(device.keepsKey).toBe(false);
  expect(await device.goodKeys()).toHaveLength(1);
  expect(device.auth.key()).toBeUndefined();
  await device.auth.signOut();
  expect(await device.goodKeys()).toEqual([]);
});

test.each(['sign in again', 'sign out'] as const)(
  'a stored key that the keyring gives after a "%s" is revoked',
  async name => {
    const first = new SignInDevice(router);
    await first.auth.signIn(router.url);
    const unlocked = Promise.withResolvers<void>();
    const next = new SignInDevice(router, {
      folder: first.folder,
      reached: wait => (wait === 'unsealing' ? unlocked.promise : undefined),
    });
    const restored = next.auth.restore();
    const later = interruptions[name](next.auth);
    unlocked.resolve();
    await Promise.all([restored, later]);
    await vi.waitFor(async () => expect(await first.goodKeys()).toEqual([]));
    expect(next.auth.key() !== undefined).toBe(name === 'sign in again');
    expect(next.keepsKey).toBe(name === 'sign in again');
  },
);

test('a stored key that others work with stays good when a new one takes its place', async () => {
  const first = new SignInDevice(router);
  await first.auth.signIn(router.url);
  const next = new SignInDevice(router, { folder: first.folder, sharesKeys: true });
  await next.auth.signIn(router.url);
  await next.auth.close();
  expect(await first.goodKeys()).toHaveLength(1);
});

test('a stored key that cannot be opened stays, and its content shows in no log', async () => {
  const device = new SignInDevice(router);
  const vault = { ...testVault(), decrypt: async () => 'tv_not-json-but-secret' };
  writeFileSync(device.keyFile, 'sealed');
  const next = new SignInDevice(router, { folder: device.folder, vault });
  expect(await next.auth.restore()).toMatchObject({ kind: 'signed-out' });
  expect(next.log).toEqual(['stored key unreadable: parse failed (SyntaxError)']);
  expect(next.keepsKey).toBe(true);
});

test('a start removes the key that a killed sign-in was about to store', async () => {
  const device = new SignInDevice(router);
  writeFileSync(atomicTemporaryOf(device.keyFile), 'sealed');
  await device.auth.restore();
  expect(readdirSync(device.folder)).toEqual([]);
});

test("an account of another profile keeps its key for that profile's start", async () => {
  const elsewhere = vi.fn();
  const profile = { accepts: () => false, elsewhere };
  const device = new SignInDevice(router, { profile });
  expect(await device.auth.signIn(router.url)).toMatchObject({ kind: 'signed-out' });
  expect(elsewhere).toHaveBeenCalledOnce();
  expect(device.auth.key()).toBeUndefined();
  // The application quits to open it.
  await device.auth.close();
  expect(await device.goodKeys()).toHaveLength(1);

  const own = new SignInDevice(router, { folder: device.folder });
  expect(await own.auth.restore()).toMatchObject({ kind: 'signed-in' });
  expect(own.auth.key()).toBe(device.issued[0]);
});
