import { expect, test } from 'vitest';
import { openComponentPage } from '../../test/support/window/component-page.ts';

test('another application gets new screens, the same one keeps what was typed', async () => {
  const module = new URL('app-provider.fixture.tsx', import.meta.url);
  await using opened = await openComponentPage(module);
  const { page } = opened;
  await page.waitForFunction('window.show');
  await page.evaluate('show({ app: here })');
  await page.getByLabel('here in here').fill('a draft');
  await page.evaluate('show({ app: here, home: there })');
  await expect.poll(() => page.getByLabel('here in there').inputValue()).toBe('a draft');
  await page.evaluate('show({ app: there, home: here })');
  await expect.poll(() => page.getByLabel('there in here').inputValue()).toBe('');
});
