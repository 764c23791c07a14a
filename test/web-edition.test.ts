import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from './support/temporary-folder.ts';
import { webEdition } from './support/web/web-edition.ts';

const COUNTS = {
  call: 'bash',
  with: {
    command: 'find .tarn-inputs -type f -exec cat {} + | wc -c > count.txt',
    description: 'Counts',
  },
};

test('a browser gives a server a task with a file, answers it, and saves what came of it', async () => {
  const [hasCounted, isCut] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  const { router, host, page } = await webEdition(async ({ tools, messages }) => {
    if (tools.length === 0) return [{ say: 'Count' }];
    if (messages.at(-1)?.role !== 'tool') return [COUNTS];
    hasCounted.resolve();
    await isCut.promise;
    return [{ say: 'All is counted' }];
  });
  await router.enrolServer();
  await page.getByRole('button', { name: 'Allow' }).click();
  await page.getByRole('button', { name: /^Place: Server/ }).waitFor();

  await page.getByRole('button', { name: /^Approvals/ }).click();
  await page.getByRole('radio', { name: /^Always ask/ }).click();
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page
      .getByRole('button', { name: /^Files and folders/ })
      .click()
      .then(() => page.getByRole('button', { name: 'Attach files' }).click()),
  ]);
  await chooser.setFiles({
    name: 'list.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('bread'),
  });
  await page.getByText('list.txt').waitFor();
  await page.getByRole('textbox', { name: 'Describe the task' }).fill('Count the letters');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Allow once' }).click();
  await hasCounted.promise;
  host.links.drop();
  isCut.resolve();
  await page.getByText('All is counted').waitFor();

  await page.getByRole('button', { name: 'Environment', exact: true }).click();
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Download project copy' }).click(),
  ]);
  const archive = join(temporaryFolder(), download.suggestedFilename());
  await download.saveAs(archive);
  const project = temporaryFolder();
  execFileSync('python3', ['-m', 'zipfile', '-e', archive, project]);
  expect(readFileSync(join(project, 'count.txt'), 'utf8')).toBe('5\n');

  await page.getByRole('button', { name: 'Browser', exact: true }).click();
  const [question] = await Promise.all([
    page.waitForEvent('popup'),
    page.getByRole('button', { name: 'Delete browser profile' }).click(),
  ]);
  await page.getByRole('dialog', { name: 'Confirm the action' }).waitFor();
  await question.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('dialog', { name: 'Confirm the action' }).waitFor({ state: 'detached' });

  // The host is asleep: what the user last saw is there all the same.
  const awake = Promise.withResolvers<void>();
  await page.route('**/v1/tickets', async route => {
    await awake.promise;
    await route.continue();
  });
  await page.reload();
  const row = page.locator('nav').getByRole('button', { name: /^Count/ });
  await row.waitFor();
  awake.resolve();
  await row.click();
  await page.getByText('All is counted').waitFor();
});
