import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import type { RemoteConnectionInfo } from '../src/domain/servers/remote-connections.ts';
import { DEFAULT_TASK_SETTINGS } from '../src/domain/tasks/task-settings.ts';
import { STAND_IN_MODELS } from '../stand-ins/router/models.ts';
import { taskScript } from '../stand-ins/router/script.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { PATIENCE_MS } from './support/patience.ts';

const PATIENCE = { timeout: PATIENCE_MS };
const PAGE = `<title>Shop</title><body style="margin: 0">
  <button style="width: 100vw; height: 100vh" onclick="document.title = 'Sold'">Buy</button>`;

test('beside a task on a server the user edits its files, clicks its page and types into its terminal', async () => {
  const page = createServer((_, answer) =>
    answer.setHeader('content-type', 'text/html').end(PAGE),
  ).listen(0, '127.0.0.1');
  onTestFinished(() => void page.close());
  const command = "printf '\\357\\273\\277  first\\n' > notes.txt";
  const write = { call: 'bash', with: { command, description: 'Writes notes' } };
  const script = taskScript([[write], [{ say: 'All is written' }]], [{ say: 'Shop notes' }]);
  const { start, router } = await appOnDesktop(script, { secure: true });
  const app = await start();
  const { hands } = app;
  const { serverId } = await router.enrolServer();
  const { id } = (await app.call('remote.importAccountServer', serverId)) as RemoteConnectionInfo;
  await expect
    .poll(() => app.call('remote.list'), PATIENCE)
    .toMatchObject([{ status: 'connected', router: { status: 'linked' } }]);
  const settings = {
    ...DEFAULT_TASK_SETTINGS,
    modelId: STAND_IN_MODELS[0]?.id,
    executionTarget: await app.call('remote.defaultTarget', id),
  };
  await app.call('agent.startChat', settings, 'Write notes', [], `chat_req_${'0a'.repeat(16)}`);
  await hands.click('Shop notes');
  await app.see('All is written');

  await hands.click('Files');
  await hands.click({ name: 'notes.txt', within: { css: '[role=tree]' } });
  await hands.click({ css: '.cm-content' });
  await hands.press('Control+End');
  await hands.type('second');
  await hands.press('Control+s');
  await app.see('Saved: notes.txt');

  await hands.click('Terminal');
  const screen = () => app.evaluate('document.querySelector(".xterm-rows")?.textContent');
  await expect.poll(screen, PATIENCE).toContain('workspace');
  await hands.type('od -c notes.txt');
  await hands.press('Enter');
  await expect.poll(screen, PATIENCE).toMatch(/357 273 277\s+f\s+i\s+r\s+s\s+t/);

  await hands.click('Browser');
  await hands.click({ css: '.address-bar input' });
  await hands.type(`localhost:${(page.address() as AddressInfo).port}`);
  await hands.press('Enter');
  await app.see('Shop');
  await hands.click({ css: '.remote-browser-stage img' });
  await app.see('Sold');
});
