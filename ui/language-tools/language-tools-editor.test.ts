import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage } from '../../test/support/window/component-page.ts';

test('a save that is refused shows why in a low window, and loses nothing', async () => {
  const opened = await openComponentPage(
    new URL('../settings/dialog/settings.fixture.tsx', import.meta.url),
  );
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.setViewportSize({ width: 900, height: 480 });
  await page.waitForFunction('window.show');
  await page.evaluate(`show('desktop', { 'agent.languageServerCache': 0 })`);
  await page.getByRole('button', { name: 'Code and permissions' }).click();
  await page.getByRole('button', { name: 'Your own programs' }).click();
  const editor = page.getByRole('dialog', { name: 'Languages' });
  const unfold = editor.getByRole('button', { name: 'Advanced' });
  const save = editor.getByRole('button', { name: 'Save' });
  const isSeen = (alert: HTMLElement) => {
    const { x, y, height } = alert.getBoundingClientRect();
    return alert.contains(document.elementFromPoint(x + 1, y + height - 1));
  };

  await unfold.click();
  await editor.getByLabel('Name').fill('own');
  await unfold.click();
  await save.click();
  expect(await editor.getByText('Complete the new program').evaluate(isSeen)).toBe(true);
  await editor.getByLabel('Files').fill('ts');
  await editor.getByLabel('Command').fill('own --stdio');
  await save.click();
  await editor.waitFor({ state: 'detached' });
  const stored = 'host.app.store.get().settings.defaultTask.languageTools.servers';
  expect(await page.evaluate(stored)).toEqual([
    { id: 'own', command: ['own', '--stdio'], extensions: ['.ts'] },
  ]);
});
