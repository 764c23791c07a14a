import { expect, onTestFinished, test } from 'vitest';
import { routerLink, server } from '../../../test/support/records/server.ts';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

const DIGEST = `${'a'.repeat(32)}${'b'.repeat(32)}`;
const enrolled = (id: string, address = `https://${id}.test`) => ({
  id,
  name: `VPS ${id}`,
  address,
  certificateSha256: DIGEST,
  keyId: id,
  ready: true,
});

async function openServers(answers = {}) {
  const fixture = new URL('../dialog/settings.fixture.tsx', import.meta.url);
  const opened = await openComponentPage(fixture);
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction('window.show');
  const given = { 'remote.accountServers': [], 'remote.workspace': null, ...answers };
  await page.evaluate(`show('desktop', ${JSON.stringify(given)})`);
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  await button('Servers').click();
  return {
    page,
    button,
    text: (words: string) => page.getByText(words, { exact: true }),
    menuItem: (name: string) => page.getByRole('menuitem', { name }),
    /** As the main process gives them from now on; an error by its code. */
    answer: (method: string, value: unknown) =>
      page.evaluate(`void (host.answers['remote.${method}'] = ${JSON.stringify(value)})`),
    fail: (method: string, code: string) =>
      page.evaluate(`void (host.answers['remote.${method}'] = new Error('${code}'))`),
    calls: (method: string) => page.evaluate(`host.argumentsOf('remote.${method}')`),
  };
}

test('a server is added by its address, and the form stays until it is connected', async () => {
  const { page, button, text, menuItem, answer, calls } = await openServers({
    'remote.add': server({ status: 'error', error: 'remote-authentication-rejected' }),
    'remote.remove': null,
  });
  await text('Work on your own server').waitFor();
  await button('Add server').click();
  await menuItem('Connect by address').click();
  const address = page.getByLabel('Server address');
  await expect.poll(() => page.evaluate('document.activeElement.name')).toBe('address');
  await address.fill('http://own.test');
  expect(await button('Connect').isDisabled()).toBe(true);
  await page.getByLabel('Server password').fill(' secret ');
  await button('Connect').click();
  await text('Enter an HTTPS server address without credentials or query parameters.').waitFor();
  expect(await calls('add')).toEqual([]);

  await address.fill(' http://localhost:4096/ ');
  await address.press('Enter');
  await text('The server refused the user name or password. Check them and try again.').waitFor();
  expect(await calls('remove')).toEqual([['own']]);
  await answer('add', server());
  await address.press('Enter');
  await address.waitFor({ state: 'detached' });
  const input = {
    name: 'localhost:4096',
    address: 'http://localhost:4096/',
    username: 'opencode',
    password: ' secret ',
    kind: 'opencode',
  };
  expect(await calls('add')).toEqual([[input], [input]]);
  await expect.poll(() => page.evaluate('document.activeElement.textContent')).toBe('Add server');
});

test('a server of the account is listed once, and can be brought here or taken off again', async () => {
  const { page, button, text, menuItem, calls } = await openServers({
    'remote.list': [server({ status: 'disconnected' })],
    'remote.accountServers': [enrolled('own', 'https://OWN.test/'), enrolled('other')],
    'remote.importAccountServer': server({ id: 'other' }),
    'remote.remove': null,
  });
  await text('Server other').waitFor();
  expect(await page.getByRole('listitem').filter({ hasText: 'own.test' }).count()).toBe(1);
  await button('Server details').click();
  await text('aaaaaaaaaaaaaaaa…bbbbbbbb').waitFor();
  await button('Add').click();
  await expect.poll(() => calls('importAccountServer')).toEqual([['other']]);
  await expect.poll(() => calls('accountServers')).toHaveLength(2);
  await button('Server actions').click();
  await menuItem('Remove from this computer').click();
  await button('Remove').click();
  await expect.poll(() => calls('remove')).toEqual([['own']]);
  await text('Own').waitFor({ state: 'detached' });
});

test('a link that the user gives up says nothing more', async () => {
  const { page, button, text, answer, calls } = await openServers({
    'remote.list': [server({ router: routerLink('unlinked') })],
    'remote.routerState': routerLink('unlinked'),
    'remote.serverInfo': null,
    'remote.cancelLinkRouter': routerLink('unlinked'),
  });
  await page.evaluate(`window.answerLink = host.hold('remote.linkRouter')`);
  await button('Connect models').click();
  await expect.poll(() => calls('linkRouter')).toHaveLength(1);
  const told = [server({ router: routerLink('authorizing') })];
  await answer('routerState', routerLink('authorizing'));
  await page.evaluate(`host.events.emit({ port: 'remote', connections: ${JSON.stringify(told)} })`);
  await text(
    'Confirm the server connection in your browser. Status updates automatically; you can leave Verdal open.',
  ).waitFor();
  await answer('routerState', routerLink('unlinked'));
  await button('Cancel').click();
  await text('Models not connected').waitFor();
  await page.evaluate(`answerLink(new Error('remote-router-sign-in-incomplete'))`);
  await expect.poll(() => button('Connect Tarn LLM').isEnabled()).toBe(true);
  expect(await page.getByRole('alert').count()).toBe(0);
});

const stopped = {
  id: 'env_1',
  projectId: 'shop',
  generation: 1,
  status: 'stopped',
  inputDigest: DIGEST,
};

test('a backup whose restoring failed is asked for once more by the same request', async () => {
  const backup = { id: DIGEST, kind: 'backup', hash: DIGEST, bytes: 2048, state: 'committed' };
  const only = { ...backup, id: `0${DIGEST.slice(1)}`, kind: 'history', soleCopy: true };
  const { page, button, text, answer, fail, calls } = await openServers({
    'remote.list': [server({ kind: 'cloud' })],
    'remote.cloudStorage': [
      { ...backup, createdAt: 0, soleCopy: false },
      { ...only, createdAt: 0 },
    ],
    'remote.environments': [stopped],
    'remote.projects': [],
    'remote.transfers': [],
    'remote.recoveries': [],
  });
  await button('Server details').click();
  await text('Only copy: deletion is unavailable.').waitFor();
  expect(await button('Delete').nth(1).isDisabled()).toBe(true);
  const restore = button('Restore selected files from backup');
  expect(await restore.isDisabled()).toBe(true);
  await page.getByRole('combobox', { name: 'Backup source environment' }).click();
  await page.getByRole('option', { name: 'shop' }).click();
  await fail('restoreCloudStorage', 'remote-management-busy');
  await restore.click();
  await page.getByRole('alert').waitFor();
  await answer('restoreCloudStorage', null);
  await restore.click();
  await expect.poll(() => calls('restoreCloudStorage')).toHaveLength(2);
  await restore.click();
  await expect.poll(() => calls('restoreCloudStorage')).toHaveLength(3);
  const requests = (await calls('restoreCloudStorage')) as readonly (readonly string[])[];
  const [first, second, third] = requests.map(([, , , requestId]) => requestId);
  expect([first === second, first === third]).toEqual([true, false]);
});

test('a result that could not be fetched is asked for again only while it belongs to the folder', async () => {
  const grant = { id: 'lt_1', connectionId: 'own', projectId: 'shop', label: 'Shop', expiresAt: 0 };
  const copy = { state: 'published', files: 1, bytes: 1, excluded: [], manifestDigest: DIGEST };
  const { page, button, text, answer, fail, calls } = await openServers({
    'remote.list': [server({ kind: 'supervisor' })],
    'remote.environments': [stopped],
    'remote.projects': [],
    'remote.transfers': [
      { ...grant, ...copy },
      { ...grant, ...copy, id: 'lt_2', connectionId: 'other' },
    ],
    'remote.recoveries': [],
  });
  await button('Server details').click();
  await page.getByRole('combobox', { name: 'Stopped task with results' }).click();
  await page.getByRole('option', { name: 'env_1' }).click();
  await fail('stageResult', 'remote-management-busy');
  await button('Fetch and compare results').click();
  await answer('environments', [{ ...stopped, status: 'ready' }]);
  await button('Retry').click();
  await text(
    'That task is no longer available for this snapshot. Choose another stopped task if one is listed.',
  ).waitFor();
  expect(await calls('stageResult')).toEqual([['lt_1', 'env_1']]);
});
