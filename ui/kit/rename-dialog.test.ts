import { expect, test } from 'vitest';
import { openComponentPage } from '../../test/support/window/component-page.ts';

test('a new name is asked for until one is accepted', async () => {
  await using opened = await openComponentPage(
    new URL('rename-dialog.fixture.tsx', import.meta.url),
  );
  const { page } = opened;
  const field = page.getByRole('textbox', { name: 'Rename' });
  const save = page.getByRole('button', { name: 'Save' });
  const names = () => page.evaluate('names');

  await field.fill('  ');
  await field.press('Enter');
  expect(await save.isDisabled()).toBe(true);
  await field.fill('taken');
  await field.press('Enter');
  await expect.poll(names).toEqual(['taken']);
  await field.fill(' free ');
  await save.click();
  await page.getByText('closed').waitFor();
  expect(await names()).toEqual(['taken', ' free ']);
});
