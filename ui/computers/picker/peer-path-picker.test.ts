import { expect, test } from 'vitest';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

const FIXTURE = new URL('peer-path-picker.fixture.tsx', import.meta.url);

test('a folder that was written is answered as the other computer calls it', async () => {
  await using opened = await openComponentPage(FIXTURE);
  const { page } = opened;
  const path = page.getByRole('textbox', { name: 'Path on the other computer' });
  const choose = page.getByRole('button', { name: 'Choose folder' });
  await page.getByRole('button', { name: 'Work' }).waitFor();

  await path.fill('/nowhere');
  await choose.click();
  await page.getByRole('alert').waitFor();
  expect(await page.evaluate('answers')).toEqual([]);
  await path.fill('~/Work');
  await choose.click();
  await page.getByText('closed').waitFor();
  expect(await page.evaluate('answers')).toEqual([['/home/ada/Work']]);
});

test('files are chosen where the user has gone, and never by a written path', async () => {
  await using opened = await openComponentPage(FIXTURE);
  const { page } = opened;
  await page.evaluate("location.hash = 'kind=files'");
  await page.reload();
  const choose = page.getByRole('button', { name: 'Choose', exact: true });
  await page.getByRole('button', { name: 'Work' }).click();
  await page.getByRole('button', { name: 'b.txt' }).click();
  await page.getByRole('button', { name: 'a.txt' }).click();
  const path = page.getByRole('textbox', { name: 'Path on the other computer' });
  await path.fill('/etc');
  expect(await choose.isDisabled()).toBe(true);
  await path.fill('/home/ada/Work');
  await choose.click();
  await page.getByText('closed').waitFor();
  expect(await page.evaluate('answers')).toEqual([
    ['/home/ada/Work/b.txt', '/home/ada/Work/a.txt'],
  ]);
});
