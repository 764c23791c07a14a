import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { AuthState } from '../src/domain/account/auth-state.ts';
import { CRED_FILE } from '../src/main/services/account/key-file.ts';
import type { App } from './support/application/app.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { workingApp } from './support/application/working-app.ts';

const stateOf = async (app: App) => (await app.call('auth.state')) as AuthState;

test('whoever signed in is so after the next start', async () => {
  const { open, allowSignIn, router, dataDir } = await workingApp();
  const app = await open();
  const signedIn = app.call('auth.signIn', router.url);
  await allowSignIn(app);
  expect(await signedIn).toMatchObject({ kind: 'signed-in' });
  await app.stop();
  expect(readFileSync(join(dataDir, CRED_FILE), 'latin1')).not.toContain(router.url);

  const next = await open();
  await expect.poll(() => stateOf(next)).toMatchObject({ kind: 'signed-in' });
});

test.each([
  ['en', 'Sign in with Tarn LLM'],
  ['ru', 'Войти через Tarn LLM'],
])('a system that speaks "%s" is greeted so, also in the browser', async (language, button) => {
  const { open, router } = await workingApp();
  const app = await open({ env: systemSpeaks(language) });
  await app.click(button);
  await expect.poll(() => stateOf(app)).toHaveProperty('url');
  const waiting = await stateOf(app);
  const page = await router.authorize('url' in waiting ? waiting.url : '', { allow: false });
  expect(await page.text()).toContain(`<html lang="${language}">`);
  // Whoever has said no is not told of a failure.
  await app.see(button);
  expect(await app.shows({ css: '[role=alert]' })).toBe(false);
});

test('without a keyring the window says why the sign-in came to nothing', async () => {
  const { open, allowSignIn } = await workingApp();
  const app = await open({ env: { DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' } });
  await app.click('Sign in with Tarn LLM');
  await allowSignIn(app);
  await app.see('password store is missing or locked');
  await app.click('Sign in with Tarn LLM');
  await app.gone('Could not sign in');
});
