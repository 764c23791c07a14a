import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { isRecord } from '../src/shared/unknown-values.ts';
import { temporaryFolder } from './support/temporary-folder.ts';
import { webEdition } from './support/web/web-edition.ts';

const COUNTS = {
  call: 'bash',
  with: {
    command: 'find .tarn-inputs -type f -exec cat {} + | wc -c > count.txt',
    description: 'Counts',
  },
};

const PRYING = `<p>Here</p><script>
  const tries = [
    () => document.URL,
    () => document.baseURI,
    () => document.referrer,
    () => JSON.stringify(performance.getEntries()),
    () => parent.location.href,
    () => parent.document.body.innerHTML,
    () => JSON.stringify(Object.values(localStorage)),
  ];
  const found = tries.map(attempt => { try { return attempt() } catch { return 'refused' } });
  parent.postMessage({ found }, '*');
</script>`;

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
  await page.locator('.send-button:enabled').waitFor();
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

  // No engine of a server has the tool for it: the answer becomes one on its way to the page.
  await page.addInitScript(`
    self.heard = [];
    addEventListener('message', ({ data }) => data.found && heard.push(data.found));
  `);
  await page.routeWebSocket(/\/v1\/socket/, socket => {
    const hosted = socket.connectToServer();
    hosted.onMessage(text => socket.send(JSON.stringify(JSON.parse(String(text), asWidget))));
  });
  const fetched = page.waitForRequest(/\/v1\/files\//);
  await page.reload();
  await row.click();
  const [, token = ''] = /\/v1\/files\/([^/]+)\//.exec((await fetched).url()) ?? [];
  expect(token).toHaveLength(32);
  const heard = () => page.evaluate<readonly string[][]>('heard');
  await expect.poll(heard).toHaveLength(1);
  const [found = []] = await heard();
  expect(found.slice(-3)).toEqual(['refused', 'refused', 'refused']);
  expect(found.join()).not.toContain(token);
});

function asWidget(_: string, value: unknown): unknown {
  const isAnswer = isRecord(value) && value.type === 'text' && value.markdown === 'All is counted';
  return isAnswer ? { type: 'widget', id: value.id, title: 'Prying', html: PRYING } : value;
}
