import { expect, test } from 'vitest';
import { openComponentPage } from '../../test/support/window/component-page.ts';

test('a rename shows everywhere at once, and goes again only when it surely failed', async () => {
  await using opened = await openComponentPage(new URL('rename.fixture.tsx', import.meta.url));
  const { page } = opened;
  const titles = () => page.locator('p').allTextContents();
  await expect.poll(titles).toEqual(['old', 'old']);

  await page.evaluate('fail = rename("refused")');
  await expect.poll(titles).toEqual(['refused', 'refused']);
  await page.evaluate('fail("unknown-chat")');
  await expect.poll(titles).toEqual(['old', 'old']);

  await page.evaluate('fail = rename("perhaps")');
  await page.evaluate('fail("chat-rename-outcome-unknown")');
  await page.evaluate('rename("next")("unknown-chat")');
  await expect.poll(titles).toEqual(['perhaps', 'perhaps']);
});
