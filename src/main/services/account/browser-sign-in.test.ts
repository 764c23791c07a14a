import { expect, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { SignInDevice } from '../../../../test/support/sign-in-device.ts';
import type { ChromiumWindow } from '../../../shell/chromium/chromium-window.ts';
import { evaluate, startShell, WINDOW } from '../../../shell/chromium/fixtures/shell.ts';
import { CALLBACK_COPY } from './callback-page.ts';

test('a browser comes back from the sign-in page; only a visitor with the right state ends the wait', async () => {
  await using router = await startStandInRouter();
  await using browser = await startShell(true);
  const window = await browser.shell.openWindow({ ...WINDOW, mayNavigate: () => true });
  const device = new SignInDevice(router, { allows: false, language: () => 'en' });
  const signedIn = device.auth.signIn(router.url);
  await expect.poll(() => device.auth.current().kind).toBe('waiting-browser');

  const port = new URLSearchParams(new URL(device.page).hash).get('port');
  const callback = `http://127.0.0.1:${port}/callback?code=stolen`;
  expect((await fetch(`http://127.0.0.1:${port}/favicon.ico`)).status).toBe(404);
  expect((await fetch(callback)).status).toBe(400);
  await window.load(`${callback}&state=guessed`);
  expect(await heading(window)).toBe(`${CALLBACK_COPY.en.stale.title}.`);
  expect(device.auth.current().kind).toBe('waiting-browser');

  await window.load(device.page);
  await expect.poll(() => evaluate(window, ALLOW)).toBe(true);
  expect(await signedIn).toMatchObject({ kind: 'signed-in' });
  await expect.poll(() => heading(window)).toBe(`${CALLBACK_COPY.en.received.title}.`);
});

test.each([
  ['error=access_denied&code=given', 'cancelled', 'access_denied'],
  ['code=', 'incomplete', 'no_code'],
] as const)('a browser that comes back with "%s" ends the sign-in', async (query, page, reason) => {
  await using router = await startStandInRouter();
  const device = new SignInDevice(router, { allows: false });
  const ended = device.auth.signIn(router.url);
  await expect.poll(() => device.auth.current().kind).toBe('waiting-browser');
  const asked = new URLSearchParams(new URL(device.page).hash);
  const address = `http://127.0.0.1:${asked.get('port')}/callback?state=${asked.get('state')}`;
  const answer = await fetch(`${address}&${query}`);
  expect(answer.status).toBe(200);
  expect(await answer.text()).toContain(CALLBACK_COPY.ru[page].text);
  const failure = page === 'cancelled' ? undefined : 'other';
  expect(await ended).toEqual({ kind: 'signed-out', routerUrl: router.url, failure });
  expect(device.log.join()).toContain(reason);
});

/** Presses the page's button once it is shown. */
const ALLOW = `(() => {
  const form = document.querySelector('#sign-in:not([hidden])');
  form?.querySelector('.main').click();
  return Boolean(form);
})()`;

function heading(window: ChromiumWindow): Promise<unknown> {
  return evaluate(window, `document.querySelector('h1')?.textContent`);
}
