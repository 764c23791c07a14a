import { expect, test } from 'vitest';
import { openComponentPage, stopClock } from '../../test/support/window/component-page.ts';

/** The user has turned on one switch, and had refused another before. */
const SWITCHED = `scripted.answers['onboarding.permissions'] = {
  ...permissions,
  automation: 'denied',
  accessibility: 'granted',
}`;

test('a Mac’s permissions are asked for one by one, and the window sees by itself when one is there', async () => {
  await using opened = await openComponentPage(new URL('onboarding.fixture.tsx', import.meta.url));
  const { page } = opened;
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const heading = () => page.getByRole('heading', { level: 1 }).textContent();
  const sees = (text: string) => page.getByText(text, { exact: true }).first().waitFor();
  await expect.poll(heading).toBe('Four permissions to go');
  await stopClock(page);
  await press('Start');

  // The system never tells of notifications: the user does.
  await press('Allow notifications');
  await press('Yes, it did');
  await sees('Permission granted');
  await press('Next');

  await press('Allow control');
  await press('Skip');
  await press('Open System Settings');
  await sees('Waiting for you to turn the switch on');
  await page.evaluate(SWITCHED);
  await page.clock.runFor(1500);
  await sees('Permission granted');
  await press('Back');
  await sees('The request was denied');
  await expect
    .poll(() => page.evaluate('scripted.app.store.get().onboarding.progress'))
    .toEqual({
      done: false,
      step: 'automation',
      skipped: ['automation'],
      confirmed: ['notifications'],
    });
});
