import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { testVault } from '../../../../test/support/sign-in-device.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import type { PortEvent } from '../../../shared/ipc.ts';
import { accountProfileId } from '../../services/account/account-identity.ts';
import { logFlushed } from '../../services/log/log.ts';
import { createCore } from '../create-core.ts';
import type { ShellPlatform } from '../shell-platform.ts';

const router = await startStandInRouter();
afterAll(() => router[Symbol.asyncDispose]());

let user = { name: 'Ann', email: 'ann@example.org' };
let events: PortEvent[] = [];
beforeEach(() => {
  user = { name: 'Ann', email: 'ann@example.org' };
  events = [];
});

test('a sign-in brings models and credits to the windows, and a sign-out takes them away', async () => {
  const { platform, folder } = desktop();
  const core = await createCore(platform);
  expect(await core.dispatch('usage.device', [])).toBeNull();
  const signedIn = await core.dispatch('auth.signIn', [router.url]);
  expect(signedIn).toMatchObject({ kind: 'signed-in', user });
  await expect.poll(() => last('catalog')?.models).not.toHaveLength(0);
  await expect
    .poll(() => last('balance'))
    .toMatchObject({ snapshot: { balance: { balance: 500 } } });
  expect(last('auth')).toEqual({ port: 'auth', state: signedIn });
  expect(await core.dispatch('usage.device', [])).toMatchObject({ today: 0, total: 0 });
  await expect(core.dispatch('auth.signIn', ['https://other.test'])).rejects.toThrow('already');
  expect(await core.dispatch('settings.load', [])).toMatchObject({ routerUrl: router.url });

  expect(await core.dispatch('auth.signOut', [])).toMatchObject({ kind: 'signed-out' });
  expect(last('catalog')?.models).toEqual([]);
  expect(last('balance')).toMatchObject({ snapshot: { balance: null } });
  await core.shutdown();
  await logFlushed();
  expect(readFileSync(join(folder, 'verdal.log'), 'utf8')).not.toMatch(/tv_[^*]/);
});

test('models that could not be had at the sign-in come once the router answers again', async () => {
  const core = await createCore(desktop().platform);
  router.cause({ path: '/v1/models', status: 503 });
  await core.dispatch('auth.signIn', [router.url]);
  const modelsAfterQuestion = async () => {
    await core.dispatch('balance.refresh', []);
    return last('catalog')?.models ?? [];
  };
  await expect.poll(modelsAfterQuestion).not.toHaveLength(0);
  await core.shutdown();
});

test('a key that the router refuses to anybody ends the sign-in, and the models stay', async () => {
  const core = await createCore(desktop().platform);
  await core.dispatch('auth.signIn', [router.url]);
  await expect.poll(() => last('catalog')?.models).not.toHaveLength(0);
  router.revokeKeys();
  await core.dispatch('balance.refresh', []);
  expect(last('auth')).toMatchObject({ state: { kind: 'expired', reason: 'revoked' } });
  expect(await core.dispatch('catalog.list', [])).not.toHaveLength(0);
  await core.shutdown();
});

test('the window does not wait for a locked keyring; the sign-in follows when it opens', async () => {
  const unlocked = Promise.withResolvers<void>();
  const secrets = {
    ...testVault(wait => (wait === 'unsealing' ? unlocked.promise : undefined)),
    plaintext: async () => false,
  };
  const { platform } = desktop({ secrets });
  const first = await createCore(platform);
  // Nothing is stored yet that would have to be opened.
  await first.dispatch('auth.signIn', [router.url]);
  await first.shutdown();

  const core = await createCore(platform);
  expect(await core.dispatch('auth.state', [])).toMatchObject({ kind: 'signed-out' });
  events = [];
  unlocked.resolve();
  await expect.poll(() => last('auth')).toMatchObject({ state: { kind: 'signed-in' } });
  await core.shutdown();
});

test('another account opens its own profile', async () => {
  const opened: string[] = [];
  const { platform } = desktop({ switchProfile: id => void opened.push(id) });
  const core = await createCore(platform);
  await core.dispatch('auth.signIn', [router.url]);
  await core.dispatch('auth.signOut', []);
  expect(opened).toEqual([]);
  user = { name: 'Bob', email: 'bob@example.org' };
  expect(await core.dispatch('auth.signIn', [router.url])).toMatchObject({ kind: 'signed-out' });
  expect(opened).toEqual([accountProfileId(router.url, user.email)]);
  await core.shutdown();
});

test('a keyring that keeps plain text is given no key', async () => {
  const secrets: ShellPlatform['secrets'] = { ...testVault(), plaintext: async () => true };
  const { platform, folder } = desktop({ secrets });
  const core = await createCore(platform);
  expect(await core.dispatch('auth.signIn', [router.url])).toMatchObject({ kind: 'signed-out' });
  await core.shutdown();
  await logFlushed();
  const log = readFileSync(join(folder, 'verdal.log'), 'utf8');
  expect(log).toContain('sign-in exchange failed: sign-in-secure-storage-required');
});

/** Its user allows every sign-in as soon as the browser opens. */
function desktop(changes: Partial<ShellPlatform> = {}) {
  return testPlatform({
    async openExternal(url) {
      await router.authorize(url, { user });
    },
    emit: event => void events.push(event),
    ...changes,
  });
}

function last(port: string): PortEvent | undefined {
  return events.findLast(event => event.port === port);
}
