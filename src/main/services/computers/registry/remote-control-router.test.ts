import type { ServerResponse } from 'node:http';
import { expect, test } from 'vitest';
import { listenOnLoopback } from '../../../../../stand-ins/router/loopback-server.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { startTestDevice, TestDevice } from '../../../../../test/support/computers/test-device.ts';
import { RemoteControlRouter } from './remote-control-router.ts';
import { transientRouterError } from './router-api-error.ts';

const JSON_TYPE = 'application/json; charset=utf-8';

/** Signed in at an address of any kind, until the test says otherwise. */
function signedIn(routerUrl: string) {
  const signIn = { key: 'the key', email: 'Vera@Example.org' };
  const router = new RemoteControlRouter({
    current: () => {
      const user = { name: 'Vera', email: signIn.email };
      return { kind: 'signed-in', routerUrl, keyLabel: '', user };
    },
    key: () => signIn.key,
    routerUrl: () => routerUrl,
  });
  return { signIn, router };
}

test('the devices of an account know one another, and nobody of another account', async () => {
  await using router = await startStandInRouter();
  const desk = await startTestDevice(router, { name: 'Desk', hosting: true });
  const phone = await startTestDevice(router, { name: 'Phone', platform: 'web' });
  const stranger = { name: 'Eve', email: 'eve@example.org' };
  await startTestDevice(router, { user: stranger });
  expect(await phone.router.rename(desk.id, 'Study')).toMatchObject({ name: 'Study' });
  await desk.register({ name: 'Desk', hosting: false });
  const { self, devices } = await phone.router.devices();
  expect(self).toBe(phone.id);
  expect(devices).toMatchObject([
    {
      id: desk.id,
      name: 'Study',
      platform: 'linux',
      hosting: false,
      presence: { state: 'online' },
    },
    { id: phone.id, name: 'Phone', platform: 'web' },
  ]);
});

test('a device that has not registered is on no list, and gets no ticket', async () => {
  await using router = await startStandInRouter();
  const device = new TestDevice(router);
  expect(await device.router.devices()).toEqual({ self: null, devices: [] });
  await expect(device.router.ticket()).rejects.toThrow('remote-control-conflict');
});

test.each([
  ['https://router.example.org/', 'wss://router.example.org/app/v1/remote/relay'],
  ['https://router.example.org/under', 'wss://router.example.org/app/v1/remote/relay'],
  ['http://127.0.0.1:8080/', 'ws://127.0.0.1:8080/app/v1/remote/relay'],
  ['http://localhost', 'ws://localhost/app/v1/remote/relay'],
  ['http://localhost:8080/under', undefined],
  ['http://router.example.org', undefined],
  ['http://127.0.0.1.example.org', undefined],
  ['nowhere', undefined],
])('the relay of %s is at %s', (routerUrl, relay) => {
  expect(signedIn(routerUrl).router.relayUrl()).toBe(relay);
});

test.each<[string, (response: ServerResponse) => void, string, boolean]>([
  ['401', refusing(401), 'sign-in-required', false],
  ['403', refusing(403), 'forbidden', false],
  ['404 of a router that knows remote control', refusing(404), 'not-found', false],
  ['404 of any other', refusing(404, 'text/html'), 'unsupported', false],
  ['409', refusing(409), 'conflict', false],
  ['410', refusing(410), 'update-required', false],
  ['429', refusing(429), 'rate-limited', true],
  ['503', refusing(503), 'router-unavailable', true],
  ['418', refusing(418), 'request-failed', false],
  ['no answer', response => response.destroy(), 'router-unavailable', true],
  [
    'a redirect',
    response => response.writeHead(302, { location: '/' }).end(),
    'router-unavailable',
    true,
  ],
  ['nothing', response => response.end(), 'invalid-response', true],
  ['too much', response => response.end('a'.repeat(2 ** 21 + 1)), 'response-too-large', false],
])('what %s means', async (_, answer, code, isTransient) => {
  await using server = await listenOnLoopback({});
  server.answerWith((_request, response) => answer(response));
  const error = await signedIn(server.url)
    .router.devices()
    .catch((cause: unknown) => cause);
  expect(error).toMatchObject({ code: `remote-control-${code}` });
  expect(transientRouterError(error)).toBe(isTransient);
});

function refusing(status: number, type = JSON_TYPE) {
  return (response: ServerResponse) =>
    response.writeHead(status, { 'content-type': type }).end('{}');
}

test('an answer that comes after the sign-in has changed is not used', async () => {
  await using server = await listenOnLoopback({});
  const { router, signIn } = signedIn(server.url);
  server.answerWith((_, response) => {
    signIn.email = 'eve@example.org';
    response.end(JSON.stringify({ self: null, devices: [] }));
  });
  await expect(router.devices()).rejects.toThrow('remote-control-account-changed');
});
