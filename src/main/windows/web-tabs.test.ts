import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startShell, WINDOW } from '../../shell/chromium/fixtures/shell.ts';
import { WebTabs } from './web-tabs.ts';

test('a page of the web belongs to its window: none else drives it, hears of it or outlives it', async () => {
  const server = createServer((_, response) => {
    response.setHeader('Content-Type', 'text/html');
    response.end(
      `<title>Site</title><script>open('mailto:me'); open('https://x.example/')</script>`,
    );
  });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const running = await startShell(true);
  onTestFinished(async () => {
    await running[Symbol.asyncDispose]();
    server.close();
  });
  const { shell } = running;
  const tabs = new WebTabs({
    partition: () =>
      shell.guestPartition({
        name: 'test',
        stored: false,
        rules: { route: () => 'direct' },
        schemes: {},
      }),
  });
  const [own, other] = await Promise.all([shell.openWindow(WINDOW), shell.openWindow(WINDOW)]);
  const told = vi.spyOn(own, 'send');
  const toldOthers = vi.spyOn(other, 'send');

  const id = await tabs.open(own, `http://127.0.0.1:${port}/`);
  const state = expect.objectContaining({ title: 'Site' });
  await expect
    .poll(() => told.mock.calls)
    .toContainEqual(['web-tab:event', { type: 'updated', id, tab: state }]);
  await expect
    .poll(() => told.mock.calls.filter(([channel]) => channel === 'port:event'))
    .toEqual([['port:event', { port: 'browser', url: 'https://x.example/' }]]);
  for (const url of ['file:///etc/passwd', 'chrome://version', 'javascript:1']) {
    await expect(tabs.act(own, id, { kind: 'navigate', url })).rejects.toThrow(
      'Only web addresses',
    );
  }

  await tabs.act(other, id, { kind: 'close' });
  const page = tabs.pageOf(own, id);
  expect([page?.closed, tabs.pageOf(other, id)]).toEqual([false, undefined]);
  expect(toldOthers).not.toHaveBeenCalled();
  own.destroy();
  await expect.poll(() => page?.closed).toBe(true);
  expect(tabs.pageOf(own, id)).toBeUndefined();
});
