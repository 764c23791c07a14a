import { expect, onTestFinished, test } from 'vitest';
import { server } from '../../../test/support/records/server.ts';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

/** Over a folder of notes that the page keeps. */
async function openMemory() {
  const fixture = new URL('../dialog/settings.fixture.tsx', import.meta.url);
  const opened = await openComponentPage(fixture);
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction('window.show');
  await page.evaluate(`show('desktop', { 'memory.instructions': '' })`);
  await page.evaluate(`
    window.notes = { 'plans.md': 'Old plans' };
    Object.assign(host.answers, {
      'memory.files': () =>
        Object.entries(notes).map(([name, text]) => ({ name, bytes: text.length, updatedAt: 1 })),
      'memory.read': name => notes[name] ?? '',
      'memory.write': (name, text) => void (notes[name] = text),
    });
  `);
  const open = () => page.getByRole('button', { name: 'Memory and instructions' }).click();
  await open();
  return { page, open, notes: () => page.evaluate('notes') };
}

test('an edit left behind is saved, but not over what an agent has noted meanwhile', async () => {
  const { page, open, notes } = await openMemory();
  const editor = page.locator('#memory-note');
  const leave = () => page.getByRole('button', { name: 'Skills', exact: true }).click();
  await page.getByRole('button', { name: 'Edit plans.md' }).click();
  await editor.fill('New plans');
  await leave();
  await expect.poll(notes).toEqual({ 'plans.md': 'New plans' });

  await open();
  await page.getByRole('button', { name: 'Edit plans.md' }).click();
  await editor.fill('My plans');
  await page.evaluate(`notes['plans.md'] = 'Plans of the agent'`);
  await leave();
  await open();
  await page.getByText('The saved text has changed since you started editing').waitFor();
  expect(await editor.inputValue()).toBe('My plans');
  expect(await notes()).toEqual({ 'plans.md': 'Plans of the agent' });
});

test('from the notes of a server that is away there is a way back', async () => {
  const { page } = await openMemory();
  const tell = (status: 'connected' | 'disconnected') =>
    page.evaluate(
      `host.events.emit({ port: 'remote', connections: [${JSON.stringify(server({ status }))}] })`,
    );
  await tell('connected');
  const scope = page.getByRole('combobox', { name: 'Memory scope' });
  await scope.click();
  await page.getByRole('option', { name: 'Own' }).click();
  await page.getByRole('listbox').waitFor({ state: 'detached' });
  await tell('disconnected');
  await scope.click();
  await page.getByRole('option', { name: 'Shared memory' }).click();
  await scope.waitFor({ state: 'detached' });
});

test('a note for which there is no room stays in the editor', async () => {
  const { page, open } = await openMemory();
  await page.evaluate(`host.answers['memory.write'] = new Error("memory-files-limit-reached")`);
  await page.getByRole('textbox', { name: 'File name' }).fill('Ninth.md');
  await page.getByRole('button', { name: 'New note' }).click();
  const editor = page.getByLabel('ninth.md');
  await editor.fill('Important');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => page.evaluate(`host.argumentsOf('memory.write').length`)).toBe(1);
  await page.getByRole('button', { name: 'Skills', exact: true }).click();
  await open();
  await expect.poll(() => editor.inputValue()).toBe('Important');
});
