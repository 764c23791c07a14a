import { expect, onTestFinished, test } from 'vitest';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import type { SettingsDocument } from '../../src/domain/settings/settings-document.ts';
import { DEFAULT_TASK_SETTINGS } from '../../src/domain/tasks/task-settings.ts';
import { chat } from '../../test/support/records/chat-records.ts';
import { openComponentPage } from '../../test/support/window/component-page.ts';
import type { SidebarWindow } from './sidebar.fixture.tsx';

declare const show: SidebarWindow['show'];
declare const scripted: SidebarWindow['scripted'];

/** "c1" is the newest. */
function many(count: number): ChatRecord[] {
  return Array.from({ length: count }, (_, i) => chat(`c${i + 1}`, { updatedAt: count - i }));
}

function chatIn(id: string, path: string): ChatRecord {
  const settings = { ...DEFAULT_TASK_SETTINGS, folders: [{ path, mode: 'rw' } as const] };
  return chat(id, { folder: path, settings });
}

async function open(chats: readonly ChatRecord[], settings: SettingsDocument = {}) {
  const opened = await openComponentPage(new URL('./sidebar.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.evaluate(
    json => show(...(JSON.parse(json) as Parameters<typeof show>)),
    JSON.stringify([chats, settings]),
  );
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const item = (name: string | RegExp) => page.getByRole('menuitem', { name });
  return {
    page,
    button,
    item,
    rows: (group: string) =>
      expect.poll(() =>
        page.getByRole('region', { name: group }).locator('.sidebar-row-main').allInnerTexts(),
      ),
    focused: () => expect.poll(() => page.evaluate(() => document.activeElement?.textContent)),
    calls: (method: string) =>
      expect.poll(() => page.evaluate(name => scripted.argumentsOf(name), method)),
    /** Something has happened in the chat: it is the newest now. */
    stir: (stirred: ChatRecord) =>
      page.evaluate(
        json => scripted.tell({ type: 'chat.updated', chat: JSON.parse(json) }),
        JSON.stringify({ ...stirred, updatedAt: 9000 }),
      ),
    openArchive: () => page.evaluate(() => scripted.app.openSettings('archive')),
    async choose(row: string, action: string) {
      await button(row).last().click({ button: 'right' });
      await item(action).click();
    },
  };
}

test('the eleventh chat comes in when one is archived, and the keyboard goes on below that one', async () => {
  const { button, choose, rows, focused } = await open(many(11));
  await button('Show all (11)').waitFor();
  await rows('Recents').toHaveLength(10);
  await choose('c3', 'Archive');
  await rows('Recents').toEqual(['c1', 'c2', 'c4', 'c5', 'c6', 'c7', 'c8', 'c9', 'c10', 'c11']);
  expect(await button('Show all (11)').count()).toBe(0);
  await focused().toBe('c4');
});

test('the arrows pass over heads and secondary buttons, and stop at the ends', async () => {
  const { page, button, focused } = await open([chat('a', { updatedAt: 1 }), chatIn('b', '/site')]);
  await button('New task').focus();
  for (const [key, row] of [
    ['ArrowUp', 'New task'],
    ['ArrowDown', 'Search'],
    ['ArrowDown', 'All chats'],
    ['ArrowDown', 'Decisions'],
    ['ArrowDown', 'Scheduled'],
    ['ArrowDown', 'Transcription'],
    ['ArrowDown', 'site'],
    ['ArrowDown', 'a'],
    ['ArrowDown', 'b'],
    ['ArrowDown', 'b'],
    ['Tab', ''],
    ['ArrowUp', 'a'],
  ] as const) {
    await page.keyboard.press(key);
    await focused().toBe(row);
  }
});

test('a title is renamed once and only to something new, and keys give the focus back', async () => {
  const { page, button, choose, calls, focused } = await open(many(2));
  await button('c1').focus();
  for (const [typed, key] of [
    [' c1 ', 'Enter'],
    ['  ', 'Enter'],
    ['no', 'Escape'],
  ] as const) {
    await page.keyboard.press('F2');
    await page.keyboard.type(typed);
    await page.keyboard.press(key);
    await focused().toBe('c1');
  }
  expect(await button('c1').getAttribute('aria-current')).toBeNull();
  await choose('c1', 'Rename');
  await page.keyboard.type('Plans');
  await page.keyboard.press('Enter');
  await focused().toBe('Plans');
  await choose('c2', 'Rename');
  await page.keyboard.type('Left');
  await button('New task').click();
  await calls('agent.rename').toEqual([
    ['c1', 'Plans'],
    ['c2', 'Left'],
  ]);
  await focused().toBe('New task');
});

test('the last of the recent chats is renamed to the end, though others come above it', async () => {
  const chats = many(30).map((own, i) => ({ ...own, folder: `/p${i + 1}` }));
  const { page, button, item, calls, stir } = await open(chats);
  await button('c10').click({ button: 'right' });
  await stir(chat('c30', { folder: '/p30' }));
  await item('Rename').click();
  await page.keyboard.type('Ne');
  await stir(chat('c29', { folder: '/p29' }));
  await stir(chat('c1', { folder: '/p1', status: 'awaiting' }));
  await page.getByRole('img', { name: 'Needs approval' }).waitFor();
  await page.keyboard.type('w\n');
  await calls('agent.rename').toEqual([['c10', 'New']]);
  await expect
    .poll(() => page.locator('[aria-label=Recents] .sidebar-row-main').allInnerTexts())
    .toSatisfy(titles => titles.slice(0, 3).join() === 'c1,c29,c30');
});

test('a fork that is slow in coming is not made twice', async () => {
  const { page, choose, calls } = await open(many(1));
  await page.evaluate(() => void scripted.hold('agent.fork'));
  await choose('c1', 'Fork');
  await choose('c1', 'Fork');
  await choose('c1', 'Pin');
  await calls('agent.pin').toHaveLength(1);
  await calls('agent.fork').toEqual([['c1', null]]);
});

test('a double click in the archive does not reach the chat that moves up', async () => {
  const archived = ['a', 'b', 'c'].map(id => chat(id, { archivedAt: 1 }));
  const { button, openArchive, calls } = await open(archived);
  await openArchive();
  await button('Delete: a').dblclick();
  await button('Bring back: b').dblclick();
  await calls('agent.archive').toEqual([['b', false]]);
  await calls('agent.remove').toEqual([['a']]);
});

test('folded forks leave the list, and only what goes on in a chat is marked', async () => {
  const { page, button, rows } = await open([
    chat('source', { updatedAt: 1, status: 'done' }),
    chat('fork', { updatedAt: 3, forkSource: 'source', status: 'awaiting' }),
    chat('other', { updatedAt: 2, status: 'running' }),
  ]);
  await rows('Recents').toEqual(['other', 'source', 'fork']);
  const marks = await page
    .locator('.sidebar-row [role=img]')
    .evaluateAll(all => all.map(mark => mark.ariaLabel));
  expect(marks).toEqual(['Working', 'Needs approval']);
  await button('Forks: 1').click();
  await rows('Recents').toEqual(['other', 'source']);
});

test('what was deleted or archived can be brought back, and nothing goes without a question', async () => {
  const { page, button, openArchive, choose, rows, calls } = await open(many(3));
  await button('c1').press('Delete');
  await page.keyboard.press('Enter');
  await calls('agent.remove').toEqual([]);
  await choose('c3', 'Archive');
  for (const title of ['c1', 'c2']) {
    await button(title).press('Delete');
    await button('Delete').click();
  }
  await rows('Recents').toEqual([]);

  await openArchive();
  await button('Restore: c2').click();
  await button('Delete for good: c1').click();
  await calls('agent.purge').toEqual([]);
  await button('Delete for good').click();
  await calls('agent.purge').toEqual([['c1']]);
  await button('Bring back: c3').click();
  await page.keyboard.press('Escape');
  await rows('Recents').toEqual(['c2', 'c3']);
});

test('a project is created from its folder, takes a chat, and leaves it when it goes', async () => {
  const { page, button, choose, rows } = await open(many(1));
  await button('New project').click();
  expect(await button('Create project').isDisabled()).toBe(true);
  await button('Add folder').click();
  await button('Add folder').click();
  await page.getByRole('textbox').press('Enter');
  await rows('Projects').toEqual(['site']);
  expect(await page.getByRole('dialog').count()).toBe(0);
  expect(await button('site').getAttribute('aria-current')).toBe('page');

  await choose('c1', 'Move to project');
  await page.getByRole('radio', { name: 'No project', checked: true }).waitFor();
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');

  await choose('site', 'Remove from list');
  await button('Remove from list').click();
  await rows('Projects').toEqual([]);
  await rows('Recents').toEqual(['c1']);
  expect(await button('All chats').getAttribute('aria-current')).toBe('page');
});

test('a project is renamed from its menu', async () => {
  const folder = { path: '/book', mode: 'rw' } as const;
  const id = `project_${'0'.repeat(32)}`;
  const book = { ...folder, id, name: 'Book', folders: [folder], createdAt: 0, updatedAt: 0 };
  const { page, choose, focused } = await open([], { projects: [book] });
  await choose('Book', 'Rename');
  await page.getByRole('textbox').fill('Novel');
  await page.keyboard.press('Enter');
  await focused().toBe('Novel');
  expect(await page.evaluate(() => scripted.app.store.get().settings.projects)).toMatchObject([
    { id, name: 'Novel' },
  ]);
});

test('a project that is refused stays in its editor as it was typed', async () => {
  const projects = Array.from({ length: 64 }, (_, i) => ({
    path: `/p${i}`,
    name: `p${i}`,
    mode: 'rw' as const,
    createdAt: 0,
    updatedAt: 0,
  }));
  const { page, button, rows } = await open([], { projects });
  await rows('Projects').toHaveLength(5);
  await button('Show all (64)').click();
  await rows('Projects').toHaveLength(64);
  await button('New project').dblclick();
  await page.keyboard.type('One more\n');
  await expect
    .poll(() => page.evaluate(() => scripted.toasts.at(-1)?.errorCode))
    .toBe('project-limit');
  expect(await page.getByRole('textbox').inputValue()).toBe('One more');
});

test('the width is kept within its bounds and stored', async () => {
  const { page } = await open([], { sidebarWidth: 1000 });
  expect((await page.getByRole('navigation').boundingBox())?.width).toBe(420);
  await page.getByRole('separator').press('Shift+ArrowLeft');
  await expect
    .poll(() => page.evaluate(() => scripted.app.store.get().settings.sidebarWidth))
    .toBe(356);
  expect((await page.getByRole('navigation').boundingBox())?.width).toBe(356);
});

test('the collapsed sidebar still leads to the pages and the settings', async () => {
  const { page, button, item } = await open([], { sidebarCollapsed: true });
  await button('All chats').click();
  expect(await button('All chats').getAttribute('aria-pressed')).toBe('true');
  await page.getByRole('button', { name: 'Account menu' }).click();
  await item(/^Settings/).click();
  await page.getByRole('dialog', { name: 'Settings' }).waitFor();
});
