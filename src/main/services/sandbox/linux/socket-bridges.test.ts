import { once } from 'node:events';
import { rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { connect, createServer, type ListenOptions } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { bridgeUnixToPort, forwardPortToUnix } from './socket-bridges.ts';

test('an answer passes both bridges whole, also when the question has long ended', async () => {
  const folder = temporaryFolder();
  const port = await answering({ port: 0 });
  const inward = await bridgeUnixToPort(folder, 'service', port);
  const outward = await forwardPortToUnix(inward.path);
  const question = 'я'.repeat(500_000);
  expect((await ask(outward.port, question)) === `${question}!`).toBe(true);
  await Promise.all([inward.close(), outward.close(), inward.close()]);
  await expect(ask(outward.port, '')).rejects.toThrow('ECONNREFUSED');
});

test('a guest can put nothing in the place of its socket but a socket of its own', async () => {
  const folder = temporaryFolder();
  const [own, place] = [join(folder, 'own'), join(folder, 'place')];
  await answering({ path: own });
  const forward = await forwardPortToUnix(place);
  onTestFinished(() => forward.close());
  const answer = () => ask(forward.port, 'question').catch(() => '');
  expect(await answer()).toBe('');
  symlinkSync(own, place);
  expect(await answer()).toBe('');
  rmSync(place);
  writeFileSync(place, '');
  expect(await answer()).toBe('');
  rmSync(place);
  await answering({ path: place });
  expect(await answer()).toBe('question!');
});

/** Repeats the question, and says one thing more once that has ended. */
async function answering(options: ListenOptions): Promise<number> {
  const server = createServer({ allowHalfOpen: true }, client => {
    client.pipe(client, { end: false });
    client.once('end', () => client.end('!'));
  });
  onTestFinished(() => void server.close());
  server.listen(options);
  await once(server, 'listening');
  const address = server.address();
  return typeof address === 'object' ? (address?.port ?? 0) : 0;
}

function ask(port: number, question: string): Promise<string> {
  const socket = connect({ port, host: '127.0.0.1', allowHalfOpen: true });
  socket.end(question);
  return text(socket);
}
