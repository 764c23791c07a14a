import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';
import { chat } from '../../../test/support/records/chat-records.ts';
import { openMainLayout } from '../../../test/support/window/main-layout.ts';
import type { ScriptedWindow } from '../../../test/support/window/scripted-window.ts';

declare const scripted: ScriptedWindow;

/** A folder of files in memory, which can be renamed, moved and removed. */
async function openFiles(paths: readonly string[]) {
  const defaultTask = { ...DEFAULT_TASK_SETTINGS, folders: [{ path: '/w', mode: 'rw' }] };
  const layout = await openMainLayout({
    'settings.load': { language: 'en', defaultTask },
    'files.read': { kind: 'text', text: 'text', size: 4, truncated: false },
  });
  const { page } = layout;
  await page.evaluate(given => {
    const files = new Set(given);
    const relocate = (from: string, to: string) => {
      for (const path of [...files]) {
        if (path !== from && !path.startsWith(`${from}/`)) continue;
        files.delete(path);
        files.add(to + path.slice(from.length));
      }
      return to;
    };
    const nameOf = (path: string) => path.split('/').at(-1) ?? '';
    Object.assign(scripted.answers, {
      'files.list': (at: string) => {
        const inside = [...files].filter(path => path.startsWith(`${at}/`));
        const names = new Set(inside.map(path => path.slice(at.length + 1).split('/')[0] ?? ''));
        return [...names].map(name => {
          const path = `${at}/${name}`;
          return { name, path, kind: files.has(path) ? 'file' : 'dir', size: 1 };
        });
      },
      'files.rename': (path: string, name: string) =>
        relocate(path, path.slice(0, -nameOf(path).length) + name),
      'files.move': (path: string, target: string) => relocate(path, `${target}/${nameOf(path)}`),
      'files.remove': (path: string) => {
        files.delete(path);
        return 'trash';
      },
    });
    scripted.app.patchUi({ workspaceOpen: true });
  }, paths);
  const tree = page.getByRole('tree', { name: 'Files' });
  await tree.waitFor();
  return {
    ...layout,
    tree,
    row: (name: string) => tree.locator(`[data-tree-key$="/${name}"]`),
    rows: () => tree.getByRole('treeitem').allInnerTexts(),
    draft: (path: string, text: string) =>
      page.evaluate(
        ([at = '', typed = '']) =>
          scripted.app.fileDraftStoreFor().set(at, { text: typed, base: 'text' }),
        [path, text],
      ),
    tabs: () => page.getByRole('tab').allInnerTexts(),
  };
}

test('the keys move through the tree, and rename where the focus then stays', async () => {
  const { page, row, rows, tabs } = await openFiles(['/w/docs/list.md', '/w/plan.txt']);
  await row('w').focus();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowRight');
  await expect.poll(rows).toEqual(['w', 'docs', 'list.md', 'plan.txt']);
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Enter');
  await expect.poll(tabs).toEqual(['list.md']);
  await page.keyboard.press('F2');
  await page.keyboard.type('a:b');
  await page.keyboard.press('Enter');
  expect(await page.getByLabel('New name for list.md').getAttribute('aria-invalid')).toBe('true');
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.type('tasks.md');
  await page.keyboard.press('Enter');
  await expect.poll(tabs).toEqual(['tasks.md']);
  const focused = page.locator('[role="treeitem"]:focus');
  await expect.poll(() => focused.allInnerTexts()).toEqual(['tasks.md']);
  await page.keyboard.press('ArrowLeft');
  expect(await focused.innerText()).toBe('docs');
});

test('a name that is being typed stays when the file grows meanwhile', async () => {
  const { page, row, tree, calls } = await openFiles(['/w/log.txt']);
  await row('log.txt').press('F2');
  await page.keyboard.type('old');
  await page.evaluate(() => {
    const entry = { name: 'log.txt', path: '/w/log.txt', kind: 'file', size: 2 };
    scripted.answers['files.list'] = [entry];
    dispatchEvent(new Event('focus'));
  });
  await tree.getByTitle('/w/log.txt · 2 B').waitFor();
  await page.keyboard.type('er');
  await page.keyboard.press('Enter');
  await calls('files.rename').toEqual([['/w/log.txt', 'older.txt']]);
});

test('a jump to the end of a long tree shows its rows at once, and draws those above them next', async () => {
  const names = Array.from({ length: 500 }, (_, index) => `/w/file ${index + 100}`);
  const { tree, row } = await openFiles(names);
  await row('file 100').waitFor();
  const first = await tree.evaluate(async list => {
    let pane = list;
    while (pane.parentElement && pane.scrollHeight <= pane.clientHeight) pane = pane.parentElement;
    pane.scrollTop = pane.scrollHeight;
    await new Promise(requestAnimationFrame);
    const { left, top } = pane.getBoundingClientRect();
    const seen = document.elementFromPoint(left + 40, top + 20)?.closest('[data-tree-index]');
    return Number(seen?.getAttribute('data-tree-index'));
  });
  expect(first).toBeGreaterThan(400);
  await expect(row('file 599').isVisible()).resolves.toBe(true);
  await tree.locator(`[data-tree-index="${first - 5}"]`).waitFor({ state: 'attached' });
});

test('an entry is dragged into a folder or a message, never into itself', async () => {
  const { page, row, rows, calls } = await openFiles(['/w/a/1.txt', '/w/b/2.txt', '/w/3.txt']);
  await row('3.txt').dragTo(page.locator('.composer'));
  await calls('files.attachPath').toEqual([['/w/3.txt']]);
  await row('a').dragTo(row('a'));
  await row('a').dragTo(row('b'));
  await calls('files.move').toEqual([['/w/a', '/w/b']]);
  await expect.poll(rows).toEqual(['w', 'b', '3.txt']);
});

test('what only the agent of a managed server can change is there to be read', async () => {
  const root = 'tarn-remote://managed/';
  const place = { connectionId: 'server', directory: '/workspace', environmentId: 'env_1' };
  const executionTarget = { kind: 'remote', ...place } as const;
  const { page, calls } = await openMainLayout({
    'settings.load': { language: 'en' },
    'agent.listChats': [
      chat('managed', { settings: { ...DEFAULT_TASK_SETTINGS, executionTarget } }),
    ],
    'agent.messages': [],
    'files.workFolderPath': root,
    'files.list': [{ name: 'a.txt', path: `${root}a.txt`, kind: 'file', size: 4 }],
    'files.read': { kind: 'text', text: 'text', size: 4, truncated: false },
  });
  await page.evaluate(() => {
    scripted.app.chats.selectChat('managed');
    scripted.app.patchUi({ workspaceOpen: true });
  });
  const row = page.locator('[data-tree-key$="/a.txt"]');
  await row.press('F2');
  await row.press('Delete');
  await row.click({ button: 'right' });
  const actions = page.getByRole('menuitem');
  await expect.poll(() => actions.allInnerTexts()).toEqual(['Copy path', 'Add to context']);
  await page.keyboard.press('Escape');
  await row.click();
  const editor = page.locator('.cm-content');
  await editor.click();
  await page.keyboard.type('mine');
  await page.keyboard.press('Control+s');
  expect(await editor.innerText()).toBe('text');
  await calls('files.write').toEqual([]);
});

test('unsaved edits go only when they were asked about and the file is gone', async () => {
  const { page, row, draft, tabs, button, calls } = await openFiles(['/w/a.txt', '/w/b.txt']);
  const drafts = () => page.evaluate(() => scripted.app.fileDraftStoreFor().paths());
  await row('a.txt').click();
  await draft('/w/a.txt', 'mine');
  await page.evaluate(() => {
    scripted.answers['files.remove'] = new Error('locked');
  });
  await row('a.txt').press('Delete');
  await page.getByText('Unsaved edits in a.txt').waitFor();
  await button('Move to trash').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await calls('files.remove').toHaveLength(1);
  expect([await drafts(), await tabs()]).toEqual([['/w/a.txt'], ['a.txt']]);

  await button('Close a.txt').click();
  await button('Cancel').click();
  expect(await tabs()).toEqual(['a.txt']);
  await button('Close a.txt').click();
  await draft('/w/a.txt', 'typed elsewhere meanwhile');
  await button('Don’t save').click();
  await expect.poll(tabs).toEqual([]);
  expect(await drafts()).toEqual(['/w/a.txt']);
});

test('a save that fails once the file was left is told, and its edits are kept', async () => {
  const { page, row, draft, button, calls } = await openFiles(['/w/a.txt']);
  await row('a.txt').click();
  await draft('/w/a.txt', 'mine');
  const fail = await page.evaluateHandle(() => scripted.hold('files.write'));
  await button('Save').click();
  await calls('files.write').toEqual([['/w/a.txt', 'mine']]);
  await page.evaluate(() => scripted.app.openFiles.closeFileTab('', '/w/a.txt'));
  await page.getByText('Pick a file').waitFor();
  await fail.evaluate(answer => answer(new Error('full')));
  const told = () => page.evaluate(() => scripted.toasts.map(({ text }) => text));
  await expect.poll(told).toEqual([expect.stringMatching(/^Could not save: a\.txt: ./)]);
  expect(await page.evaluate(() => scripted.app.fileDraftStoreFor().paths())).toEqual(['/w/a.txt']);
});

test('the thirteenth file asks before it takes the place of one with unsaved edits', async () => {
  const paths = Array.from({ length: 13 }, (_, index) => `/w/${index + 10}.txt`);
  const { page, row, draft, tabs, button } = await openFiles(paths);
  for (const path of paths.slice(0, 12)) await row(path.slice(3)).click();
  await draft('/w/10.txt', 'mine');
  await row('22.txt').click();
  await page.getByText('Close without saving?').waitFor();
  await button('Cancel').click();
  expect(await tabs()).toHaveLength(12);
  await row('22.txt').click();
  await button('Don’t save').click();
  await expect.poll(async () => (await tabs()).at(-1)).toBe('22.txt');
  expect((await tabs())[0]).toBe('11.txt');
});

test('the arrow keys go on from tab to tab', async () => {
  const { page, row } = await openFiles(['/w/a.txt', '/w/b.txt', '/w/c.txt']);
  for (const name of ['a.txt', 'b.txt', 'c.txt']) await row(name).click();
  const shown = page.getByRole('tab', { selected: true });
  await shown.focus();
  for (const next of ['b.txt', 'a.txt', 'c.txt']) {
    await page.keyboard.press('ArrowLeft');
    await expect.poll(() => shown.innerText()).toBe(next);
  }
});

test('a line that was found is shown once, and not when the file is opened again', async () => {
  const { page, row, button } = await openFiles(['/w/a.md']);
  await page.evaluate(() => {
    const matches = [{ line: 1, text: 'text', ranges: [[0, 4]] }];
    scripted.answers['files.searchText'] = {
      files: [{ path: '/w/a.md', matches }],
      truncated: false,
    };
  });
  await page.getByRole('radio', { name: 'Search' }).click();
  await page.keyboard.type('text');
  await page.getByTitle('Line 1').click();
  await page.locator('.cm-content:focus').waitFor();

  await button('Close a.md').click();
  await page.getByRole('radio', { name: 'Files' }).click();
  await row('a.md').click();
  await button('Edit').waitFor();
  expect(await page.locator('.cm-content').count()).toBe(0);
});
