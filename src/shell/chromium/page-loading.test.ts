import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { PageLoader } from './page-loading.ts';
import { ProtocolConnection } from './protocol-connection.ts';

test('a page may have loaded by the time that the browser’s answer is read', async () => {
  const output = new PassThrough();
  const input = new PassThrough();
  const { browser } = new ProtocolConnection(input, output);
  input.once('data', question => {
    const { id } = JSON.parse(String(question).slice(0, -1));
    const messages = [
      { id, result: { loaderId: 'L' } },
      { method: 'Page.lifecycleEvent', params: { loaderId: 'L', name: 'load' } },
    ];
    output.write(messages.map(message => `${JSON.stringify(message)}\0`).join(''));
  });
  const loaded = new PageLoader(browser).load('about:blank', async () => {});
  await expect(loaded).resolves.toBeUndefined();
});
