import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

async function openTools(script = '') {
  const fixture = new URL('task-tools-popover.fixture.tsx', import.meta.url);
  const opened = await openComponentPage(fixture);
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction('window.host');
  await page.evaluate(script);
  await page.getByRole('button', { name: /^Agent settings: / }).click();
  const panel = page.getByRole('dialog', { name: 'Agent settings' });
  return {
    page,
    panel,
    list: panel.getByRole('button', { name: /^Connectors \(MCP\)/ }),
    search: panel.getByRole('textbox', { name: 'Find a connector' }),
    item: (name: string) => panel.getByRole('switch', { name }),
    chosen: () =>
      page.evaluate(
        'host.app.store.get().draftSettings.tools.connectors.length',
      ) as Promise<number>,
  };
}

test('connectors are found and switched for the task, as many as it may have', async () => {
  const { panel, list, search, item, chosen } = await openTools();
  expect(await list.textContent()).toBe('Connectors (MCP)126 of 130 · 1 needs attention');
  await list.press('Enter');
  await search.fill(' SPARE ');
  await panel.getByRole('button', { name: 'Turn all on' }).click();
  expect(await chosen()).toBe(128);
  expect(await item('Spare 2').isChecked()).toBe(true);
  expect(await item('Spare 3').isDisabled()).toBe(true);
  await panel.getByText('Limit reached (128)').waitFor();
  await panel.getByRole('radio', { name: 'Off' }).click();
  expect(await panel.getByRole('switch').count()).toBe(1);
  await search.fill('broken');
  expect(await item('Broken').isDisabled()).toBe(true);
});

test('a task goes without documents where the user switches them off', async () => {
  const { page, item } = await openTools();
  await item('Documents').click();
  expect(await item('Documents').isChecked()).toBe(false);
  expect(await page.evaluate('host.app.store.get().draftSettings.tools')).toMatchObject({
    documents: false,
    browser: true,
  });
});

test('Escape leads from the list back to where it was opened, and then closes all', async () => {
  const { page, panel, list, search } = await openTools();
  await list.press('Enter');
  await expect.poll(() => search.evaluate(field => field === document.activeElement)).toBe(true);
  await page.keyboard.press('Escape');
  await expect.poll(() => list.evaluate(button => button === document.activeElement)).toBe(true);
  await page.keyboard.press('Escape');
  await panel.waitFor({ state: 'detached' });
});

test('a task may use all skills that are on, until one is left out', async () => {
  const { page, panel, item } = await openTools();
  const skills = panel.getByRole('button', { name: /^Skills/ });
  await skills.getByText('2 of 3').waitFor();
  await skills.click();
  expect(await item('unused').isDisabled()).toBe(true);
  await item('invoice').click();
  expect(await page.evaluate('host.app.store.get().draftSettings.tools.skills')).toEqual([
    'report',
  ]);
});

test('skills that can’t be read are not told to be none, and are managed in the settings', async () => {
  const { page, panel } = await openTools(`host.answers['skills.list'] = new Error('Gone')`);
  const skills = panel.getByRole('button', { name: /^Skills/ });
  await panel.getByText('Something unexpected went wrong').waitFor();
  expect(await skills.textContent()).toBe('Skills');
  await skills.click();
  await panel.getByText('Something unexpected went wrong').waitFor();
  expect(await panel.getByText('No skills').count()).toBe(0);
  await panel.getByRole('button', { name: 'Manage skills' }).click();
  await panel.waitFor({ state: 'detached' });
  expect(await page.evaluate('host.app.store.get().ui.settingsSection')).toBe('skills');
});

/** For a task on a server with one connector, which has chosen that one and another. */
function openServerTools(script = '') {
  const tools = { id: 'a1', name: 'Warehouse', url: '', enabled: true, toolCount: null };
  return openTools(`
    Object.assign(host.answers, {
      'remote.capabilities': { version: '1', browser: true, connectors: true, skills: false },
      'remote.serverConnectors': [${JSON.stringify({ ...tools, status: 'error' })}],
    });
    const { draftSettings } = host.app.store.get();
    host.app.store.patch({
      draftSettings: {
        ...draftSettings,
        executionTarget: { kind: 'remote', connectionId: 'own', directory: '/srv' },
        tools: { ...draftSettings.tools, connectors: ['a1', 'gone'] },
      },
    });
    ${script};
  `);
}

test('who looks again at the tools of a server sees them at once, and its trouble once', async () => {
  const { page, panel, list } = await openServerTools();
  await list.getByText('a selection is unavailable').waitFor();
  await page.keyboard.press('Escape');
  await panel.waitFor({ state: 'detached' });
  await page.evaluate(`void (window.answer = host.hold('remote.capabilities'))`);
  await page.getByRole('button', { name: /^Agent settings: / }).click();
  await list.getByText('1 of 1 · 1 needs attention', { exact: true }).waitFor();
  await page.evaluate(`answer(Promise.reject(new Error('Gone')))`);
  await panel.getByText('Something unexpected went wrong').waitFor();
  expect(await panel.getByRole('button', { name: 'Retry' }).count()).toBe(1);
  expect(await list.textContent()).toContain('1 of 1');
});

test('a list that a server is slow to tell says so', async () => {
  const { panel, list } = await openServerTools(`void host.hold('remote.capabilities')`);
  await list.click();
  await panel.getByLabel('Loading…').waitFor();
});

test('a task on a server chooses among what is there, and is told of what is gone', async () => {
  const { page, panel, item } = await openServerTools();
  const list = panel.getByRole('button', { name: /^Connectors \(MCP\)/ });
  await list.getByText('1 of 1 · 1 needs attention · a selection is unavailable').waitFor();
  expect([await item('Browser').isDisabled(), await item('Documents').isDisabled()]).toEqual([
    false,
    true,
  ]);
  await list.click();
  await panel.getByRole('button', { name: 'Remove unavailable connections' }).click();
  await item('Warehouse').click();
  expect(await item('Warehouse').isDisabled()).toBe(true);
  expect(await page.evaluate('host.app.store.get().draftSettings.tools.connectors')).toEqual([]);
});
