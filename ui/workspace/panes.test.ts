import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS } from '../../src/domain/tasks/task-settings.ts';
import { chat } from '../../test/support/records/chat-records.ts';
import { openComponentPage, stopClock } from '../../test/support/window/component-page.ts';

const folders = ['/one', '/two', '/three'].map(path => ({ path, mode: 'rw' }) as const);
const task = chat('c', { settings: { ...DEFAULT_TASK_SETTINGS, folders } });

/** The answers are written in the page: most of them are functions. */
async function openPane(name: string, answers: string) {
  const opened = await openComponentPage(new URL('panes.fixture.tsx', import.meta.url));
  const { page } = opened;
  await page.waitForFunction('window.show');
  await page.evaluate(`show('${name}', ${JSON.stringify(task)}, ${answers})`);
  return {
    page,
    argumentsOf: (method: string) => page.evaluate(`host.argumentsOf('${method}')`),
    toasts: () => page.evaluate('host.toasts.map(toast => toast.text)'),
    [Symbol.asyncDispose]: () => opened[Symbol.asyncDispose](),
  };
}

const REPOSITORIES = `{
  'files.workFolderPath': new Error('none'),
  'git.changes': root => ({
    root, branch: 'main', ahead: 1, truncated: false,
    changes: ['a', 'b'].map(path => (
      { path, status: 'modified', additions: 1, deletions: 0, binary: false }
    )),
  }),
  'git.commit': (root, message, paths) =>
    root === '/two' && !window.unlocked ? new Error('git-locked') : { oid: 'x', summary: paths.length + ' in ' + root },
}`;

test('of several repositories, those after a failed commit are left to be committed', async () => {
  await using pane = await openPane('changes', REPOSITORIES);
  const { page } = pane;
  await page.getByRole('button', { name: 'Commit' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Message').fill(' Words ');
  await dialog.getByRole('checkbox', { name: 'b, Modified' }).first().click();
  await dialog.getByRole('button', { name: 'Commit' }).click();
  await expect.poll(() => dialog.getByRole('checkbox').count()).toBe(4);
  expect(await pane.argumentsOf('git.commit')).toEqual([
    ['/one', 'Words', ['a']],
    ['/two', 'Words', ['a', 'b']],
  ]);

  await page.evaluate('window.unlocked = true');
  await dialog.getByRole('button', { name: 'Commit' }).click();
  await expect.poll(() => dialog.count()).toBe(0);
  expect(await pane.toasts()).toContain('git.committed');
});

test('a commit that the chat proposes waits for a list that is read after it', async () => {
  await using pane = await openPane('changes', REPOSITORIES);
  const { page } = pane;
  await page.getByText('Changed files: 6').waitFor();
  const reads = async () => ((await pane.argumentsOf('git.changes')) as unknown[]).length;
  const before = await reads();
  await page.evaluate(`host.app.workspace.requestCommit('c', 'Proposed')`);
  await expect.poll(() => page.getByLabel('Message').inputValue()).toBe('Proposed');
  expect(await reads()).toBe(before + folders.length);
});

test('a search waits until a word is composed, and a replacement for the files that it names', async () => {
  await using pane = await openPane(
    'search',
    `{
      'files.searchText': (root, query) => ({
        truncated: false,
        files: [{
          path: '/work/site/a.ts',
          matches: [{ line: 3, text: '  let ' + query.text, ranges: [[6, 6 + query.text.length]] }],
        }],
      }),
      'files.replaceText': (root, query, replacement, paths) =>
        ({ files: paths.length, replacements: 1, failed: [] }),
    }`,
  );
  const { page } = pane;
  const field = page.getByLabel('Search in files');
  await field.dispatchEvent('compositionstart');
  await field.fill('かな');
  await stopClock(page);
  await page.clock.runFor(10_000);
  expect(await pane.argumentsOf('files.searchText')).toEqual([]);
  await page.clock.resume();
  await field.dispatchEvent('compositionend');
  await page.getByText('1 results in 1 files').waitFor();
  await page.getByTitle('Line 3').click();
  expect(await page.evaluate('opened')).toEqual(['/work/site/a.ts', 3]);

  await page.getByRole('button', { name: 'Toggle replace' }).click();
  await page.getByRole('button', { name: 'Replace all' }).click();
  await page.getByText('“an empty string”').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Replace all' }).click();
  await expect
    .poll(() => pane.argumentsOf('files.replaceText'))
    .toMatchObject([['/work/site', { text: 'かな' }, '', ['/work/site/a.ts']]]);
  await expect.poll(pane.toasts).toEqual(['Replaced 1 matches in 1 files']);
});

test('a terminal that is shown again types nothing, and then takes a long paste whole', async () => {
  // An old question of a program: which terminal is this?
  const backlog = '\u001b[cready';
  await using pane = await openPane(
    'terminal',
    `{
      'terminal.list': [{ id: 'one', chatId: 'c', backlog: ${JSON.stringify(backlog)}, exited: false }],
      'terminal.write': undefined,
      'terminal.resize': undefined,
    }`,
  );
  const { page } = pane;
  await page.locator('.xterm-rows').getByText('ready').waitFor();
  const pasted = `${'a'.repeat(65_535)}🙂${'b'.repeat(65_535)}`;
  await page.evaluate(text => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    document.querySelector('.xterm textarea')?.dispatchEvent(paste);
  }, pasted);
  const typed = async () =>
    ((await pane.argumentsOf('terminal.write')) as readonly [string, string][]).map(
      ([, text]) => text,
    );
  await expect.poll(async () => (await typed()).join('') === pasted).toBe(true);
  expect((await typed()).every(text => text.length <= 65_536 && text.isWellFormed())).toBe(true);
});
