import { expect, onTestFinished, test } from 'vitest';
import { server } from '../../../test/support/records/server.ts';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

const SCAN = {
  sources: [
    { source: 'claude-code', status: 'found' },
    { source: 'claude-desktop', status: 'unreadable' },
    { source: 'codex', status: 'missing' },
  ],
  items: [
    { key: 'a', source: 'claude-code', name: 'exa', kind: 'catalog', catalogId: 'exa' },
    { key: 'b', source: 'claude-code', name: 'broken', kind: 'unsupported', problem: 'env' },
    {
      key: 'c',
      source: 'claude-code',
      name: 'notes',
      kind: 'hosted',
      hosted: 'command',
      connectorId: 'imported_1',
    },
  ],
};

async function openConnectors(answers = {}) {
  const fixture = new URL('../dialog/settings.fixture.tsx', import.meta.url);
  const opened = await openComponentPage(fixture);
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction('window.show');
  await page.evaluate(`show('desktop', ${JSON.stringify(answers)})`);
  await page.getByRole('button', { name: 'Connectors', exact: true }).click();
  return {
    page,
    button: (name: string | RegExp) => page.getByRole('button', { name }),
    row: (name: string) => page.getByRole('listitem').filter({ hasText: name }),
    calls: (method: string, port = 'settings') =>
      page.evaluate(`host.argumentsOf('${port}.${method}').map(String)`),
  };
}

test('a key is asked for before a service is connected, and can be given up alone', async () => {
  const { page, button, row, calls } = await openConnectors({
    'settings.connectConnector': {
      id: 'github',
      name: 'GitHub',
      enabled: true,
      status: 'connected',
    },
  });
  await page.getByRole('textbox', { name: 'Find a connector' }).fill('личному токену');
  await page.getByText('Found: 1').waitFor();
  const key = page.getByLabel('API key', { exact: true });
  await button('Add: GitHub').click();
  await key.press('Escape');
  await key.waitFor({ state: 'detached' });
  await button('Add: GitHub').click();
  await key.fill('short');
  await key.press('Enter');
  expect(await calls('connectConnector')).toEqual([]);
  await key.fill('long-enough-key ');
  await key.press('Enter');
  await row('GitHub').getByText('Connected').waitFor();
  expect(await calls('connectConnector')).toEqual(['github,long-enough-key']);
});

test('a service that is being removed asks for no sign-in', async () => {
  const linear = { id: 'linear', catalogId: 'linear', name: 'Linear', url: '', auth: 'oauth' };
  const { page, button, row } = await openConnectors({
    'settings.load': {
      language: 'en',
      connectors: [{ ...linear, enabled: true, status: 'connected' }],
    },
  });
  await page.evaluate(`void host.hold('settings.disconnectConnector')`);
  await button('Delete: Linear').click();
  await button(/^Delete$/).click();
  await button('Add: Linear').waitFor();
  expect(await button('Add: Linear').isDisabled()).toBe(true);
  expect(
    await row('Linear')
      .getByText(/Connecting|sign-in in your browser/)
      .count(),
  ).toBe(0);
});

test('what another application knows is imported but for what the user leaves out', async () => {
  const { page, button, row, calls } = await openConnectors({
    'settings.scanConnectorImports': SCAN,
    'settings.importConnector': { id: 'exa', name: 'Exa', enabled: true, status: 'connected' },
  });
  await button('Import').click();
  await page.getByRole('menuitem', { name: /^From Claude/ }).click();
  const dialog = page.getByRole('dialog', { name: 'Import connectors from Claude' });
  await dialog.getByText('Claude Desktop: could not be read').waitFor();
  expect(await dialog.getByRole('checkbox', { name: /^broken/ }).isDisabled()).toBe(true);
  await dialog.getByRole('checkbox', { name: /^notes/ }).uncheck();
  await dialog.getByRole('button', { name: 'Import (1)' }).click();
  await dialog.waitFor({ state: 'detached' });
  expect(await calls('importConnector')).toEqual(['a']);
  await page.getByRole('textbox', { name: 'Find a connector' }).fill('exa');
  await row('Exa').getByText('Connected').waitFor();
});

test('an address that can’t be one is not taken', async () => {
  const { page, button, row } = await openConnectors();
  await button('New connector').click();
  const form = page.getByRole('form', { name: 'New connector' });
  const address = form.getByLabel('MCP server address');
  const add = form.getByRole('button', { name: 'Add' });
  await address.fill('http://tools.example.org/mcp');
  expect(await add.isDisabled()).toBe(true);
  await address.fill('https://tools.example.org/mcp');
  await address.press('Enter');
  await form.waitFor({ state: 'detached' });
  await row('tools.example.org')
    .getByRole('button', { name: /^Delete: / })
    .click();
  await page.getByText('“tools.example.org” will be deleted.').waitFor();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await row('tools.example.org').waitFor({ state: 'detached' });
});

test('a connector that a server has taken but can’t start is there to be removed', async () => {
  const { page, button, row } = await openConnectors({
    'remote.list': [server()],
    'remote.defaultTarget': { kind: 'remote', connectionId: 'own', directory: '/srv' },
    'remote.serverConnectors': [],
  });
  await page.getByRole('radio', { name: 'Own' }).click();
  await button('New connector').click();
  const form = page.getByRole('form', { name: 'New connector' });
  await form.getByLabel('MCP server address').fill('https://tools.example.org/mcp');
  await form.getByRole('checkbox').check();
  const taken = { id: 'a1', name: 'Tools', url: '', enabled: true, toolCount: null };
  await page.evaluate(`Object.assign(host.answers, {
    'remote.configureConnector': new Error('remote-connector-unavailable'),
    'remote.serverConnectors': [${JSON.stringify({ ...taken, status: 'error' })}],
  })`);
  await form.getByRole('button', { name: 'Add' }).click();
  await form.getByText('The connection is unavailable on the server').waitFor();
  await row('Tools').getByRole('button', { name: 'Delete: Tools' }).waitFor();
});

test('a server gets a service only when the user agrees, and adding it can be given up', async () => {
  const { page, button, row, calls } = await openConnectors({
    'remote.list': [server()],
    'remote.defaultTarget': { kind: 'remote', connectionId: 'own', directory: '/srv' },
    'remote.serverConnectors': [],
    'remote.removeConnector': null,
  });
  await page.getByRole('radio', { name: 'Own' }).click();
  await page.getByRole('textbox', { name: 'Find a connector' }).fill('e');
  await row('Computer only').first().waitFor();
  const local = row('Computer only').first().getByRole('button', { name: /^Add/ });
  expect(await local.isDisabled()).toBe(true);

  await page.evaluate(`window.finish = host.hold('remote.configureConnector')`);
  await button('Add: Linear').click();
  const add = row('Linear').getByRole('button', { name: 'Add', exact: true });
  await add.click();
  expect(await calls('configureConnector', 'remote')).toEqual([]);
  await page.getByRole('checkbox', { name: /^Authorize a separate connection/ }).check();
  await add.click();
  await row('Linear').getByText('Complete sign-in in your browser').waitFor();
  await row('Linear').getByRole('button', { name: 'Cancel' }).click();
  await page.evaluate(`finish(Promise.reject(new Error('connector-connect-cancelled')))`);
  await button('Add: Linear').waitFor();
  expect(await calls('removeConnector', 'remote')).toEqual(['own,/srv,remote_linear']);
  expect(await row('Linear').getByRole('alert').count()).toBe(0);

  await button('New connector').click();
  await page.getByRole('radio', { name: 'This computer' }).click();
  await button('Import').waitFor();
  expect(await page.getByRole('form', { name: 'New connector' }).count()).toBe(0);
});
