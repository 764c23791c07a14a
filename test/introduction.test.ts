import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { workingApp } from './support/application/working-app.ts';

/** As for a user: nothing says that the introduction is over. */
const NEW_USER = { env: { TARN_VERDAL_ONBOARDING: '' } };

test('a new user is introduced, after a crash from where they were, and then never again', async () => {
  const { open, allowSignIn, dataDir } = await workingApp();
  const stored = () => {
    const row = "SELECT value FROM settings WHERE key = 'onboarding'";
    return JSON.parse(execFileSync('sqlite3', [join(dataDir, 'verdal.sqlite'), row]).toString());
  };
  const first = await open(NEW_USER);
  await first.see('An AI agent that does the work for you');
  await first.click('Show me');
  for (let step = 0; step < 3; step++) await first.click('Next');
  await expect.poll(stored).toMatchObject({ done: false, step: 'decisions' });
  await first.kill();

  const second = await open(NEW_USER);
  await second.see('Every question from the agents in one place');
  await second.click('Skip the tour');
  await second.click('Sign in with Tarn LLM');
  await allowSignIn(second);
  await second.see('Signed in as Vera Test');
  await expect.poll(() => second.focused()).toBe('Next');
  await second.press('Enter');
  await second.see('Open Verdal');
  await second.press('Enter');
  await second.see('Vera, what should I do?');
  await expect.poll(stored).toEqual({ done: true, step: null, skipped: [], confirmed: [] });
});
