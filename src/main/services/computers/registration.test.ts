import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { SignInDevice, testVault } from '../../../../test/support/sign-in-device.ts';
import { AccountDevices } from './account-devices.ts';
import { Registration, type RegistrationEvents } from './registration.ts';
import { DeviceKeyStore } from './registry/device-key-store.ts';
import { RemoteControlRouter } from './registry/remote-control-router.ts';

const router = await startStandInRouter();
afterAll(() => router[Symbol.asyncDispose]());

async function signedInDevice() {
  const signIn = new SignInDevice(router);
  await signIn.auth.signIn(router.url);
  const { folder, auth } = signIn;
  const vault = testVault();
  const start = (name = 'Desk') => {
    const devices = new AccountDevices();
    const signedOut = vi.fn(async () => {});
    const history: string[] = [];
    const events: RegistrationEvents = {
      changed: () => history.push(registration.error ?? registration.status),
      active() {},
      refused() {},
      ending() {},
      devicesChanged() {},
    };
    const options = {
      router: new RemoteControlRouter(auth),
      keys: new DeviceKeyStore({ folder, vault, platform: 'linux' }),
      devices,
      name,
      hosting: () => true,
      log() {},
      signedOut,
      retryMs: 20,
    };
    const registration: Registration = new Registration(options, events);
    onTestFinished(() => registration.dispose());
    return { registration, devices, signedOut, history };
  };
  return { auth, start };
}

test.each([
  [409, ['off', 'connecting', 'remote-control-too-many-devices', 'connecting', 'active']],
  [503, ['off', 'connecting', 'active']],
  [403, ['off', 'connecting', 'remote-control-forbidden']],
  [401, ['off', 'connecting', 'off']],
])('a registration that is first answered with %i goes %j', async (status, steps) => {
  const { start } = await signedInDevice();
  router.cause({ path: '/app/v1/remote/device', status });
  const { registration, signedOut, history } = start();
  await registration.start();
  await expect.poll(() => history.filter((step, at) => step !== history[at - 1])).toEqual(steps);
  await expect.poll(() => signedOut.mock.calls.length).toBe(status === 401 ? 1 : 0);
});

test('a computer keeps its key and its name as long as it stays signed in', async () => {
  const { auth, start } = await signedInDevice();
  const listed = async (name: string) => {
    const { registration, devices } = start(name);
    await registration.start();
    await expect.poll(() => registration.status).toBe('active');
    registration.dispose();
    const { id, name: shown, staticKey } = devices.get(devices.self ?? '') ?? {};
    return { id, shown, staticKey };
  };
  const first = await listed('\u0007\u200b');
  expect(first.shown).toBe('Tarn Verdal');
  expect(await listed('Desk')).toEqual(first);
  await auth.signOut();
  await auth.signIn(router.url);
  expect((await listed('Desk')).staticKey).not.toBe(first.staticKey);
});
