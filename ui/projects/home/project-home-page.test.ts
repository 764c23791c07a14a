import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';
import { chat } from '../../../test/support/records/chat-records.ts';
import { openMainLayout } from '../../../test/support/window/main-layout.ts';

const times = { createdAt: 0, updatedAt: 0 };
const home = { connectionId: 's', projectId: 'there', directory: '/srv/site' };

test('a project shows what it has cost and its folders, which can be changed, and begins a task in it', async () => {
  const id = `project_${'0'.repeat(32)}`;
  const folders = [{ path: '/book', mode: 'rw' } as const];
  const chats = [chat('a', { cost: 1.5 }), chat('b', { cost: 2, costPending: true }), chat('c')];
  const { page, button, state } = await openMainLayout({
    'agent.listChats': chats,
    'settings.load': {
      language: 'en',
      projects: [{ ...times, id, path: '/book', name: 'Book', mode: 'rw', folders }],
      chatProjects: { a: id, b: id },
    },
  });
  await button('Book').click();
  await expect
    .poll(() => page.locator('.project-figure > dd').allInnerTexts())
    .toEqual(['1', '2', '≥ 3.50 ₽', expect.any(String)]);
  await button('Edit project').click();
  await page.getByLabel('Access mode: /book').click();
  await page.getByRole('option', { name: 'Read only' }).click();
  await button('Save').click();
  await expect
    .poll(() => page.locator('.project-sources-list li').innerText())
    .toContain('Read only');
  await button('New task in this project').click();
  const { ui, draftSettings } = await state();
  expect([ui.view, draftSettings.folders]).toEqual(['task', [{ path: '/book', mode: 'ro' }]]);
});

test('a project on a server can be downloaded while that can be reached, and never leaves the list', async () => {
  const executionTarget = { kind: 'remote', ...home } as const;
  const there = { id: 's', name: 'Big', address: 'https://big.test', kind: 'supervisor' };
  const { page, button, calls } = await openMainLayout({
    'agent.listChats': [
      chat('a', { settings: { ...DEFAULT_TASK_SETTINGS, projectPath: '/site', executionTarget } }),
    ],
    'remote.list': [{ ...there, nameSource: 'custom', status: 'disconnected', error: null }],
    'remote.downloadProject': true,
    'settings.load': {
      language: 'en',
      projects: [{ ...times, path: '/site', name: 'Site', mode: 'rw', remote: home }],
    },
  });
  await page.getByRole('button', { name: /^Site/ }).click();
  await expect.poll(() => button('Download project copy').isDisabled()).toBe(true);
  expect(await page.locator('.project-note').innerText()).toContain('does not switch');
  expect(await button('Remove from list').count()).toBe(0);
  await page.evaluate(`scripted.app.store.patch(({ remoteConnections: [own] }) => ({
    remoteConnections: [{ ...own, status: 'connected' }],
  }))`);
  await button('Download project copy').click();
  await calls('remote.downloadProject').toEqual([['a']]);
  await expect.poll(() => page.locator('.toast').innerText()).toContain('saved in a new folder');
});
