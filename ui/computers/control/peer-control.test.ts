import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

async function openWindow() {
  const opened = await openComponentPage(new URL('peer-control.fixture.tsx', import.meta.url));
  onTestFinished(async () => await opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.getByRole('button', { name: /^The here/ }).click();
  await page.getByRole('menuitemradio', { name: /^The desk/ }).click();
  await page.getByRole('button', { name: 'Over there', exact: true }).waitFor();
  return page;
}

test('the chats are those of the other computer, the words and colours those of this one', async () => {
  const page = await openWindow();
  expect(await page.getByText('Right here').count()).toBe(0);
  expect(await page.locator('html').getAttribute('data-theme')).toBe('light');
  await page.getByRole('button', { name: 'Collapse chat list' }).click();
  await page.getByRole('button', { name: 'Show chat list' }).waitFor();
  expect(await page.evaluate('app.store.get().settings.sidebarCollapsed')).toBe(true);

  await page.evaluate('app.toasts.toast("From this computer")');
  await page.getByText('From this computer').waitFor();
  await page.getByRole('button', { name: 'All chats' }).click();
  await page.getByText('Right here').waitFor();
  expect(await page.evaluate('app.store.get().peers.selected')).toBe(null);
});

test('what the other computer wants approved goes there with a code of its authenticator', async () => {
  const page = await openWindow();
  await page.getByRole('button', { name: 'Over there', exact: true }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Archive' }).click();
  const dialog = page.getByRole('dialog', { name: 'Confirmation code' });
  const allow = dialog.getByRole('button', { name: 'Allow' });
  const field = dialog.getByLabel('Authenticator code of The desk');
  await field.fill('65 43-2x');
  expect(await allow.isDisabled()).toBe(true);
  await field.fill('654321');
  await allow.click();
  await expect.poll(() => field.inputValue()).toBe('');
  await field.fill('123456');
  await field.press('Enter');
  await expect.poll(() => dialog.count()).toBe(0);
  const codes = `scripted.argumentsOf('remoteControl.portCall')
    .filter(([, method]) => method === 'agent.archive').map(([, , , code]) => code ?? null)`;
  expect(await page.evaluate(codes)).toEqual([null, '654321', '123456']);
});
