import { once } from 'node:events';
import { mkdir, rm, symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { PATIENCE_MS } from '../../../../test/support/patience.ts';
import { stillRunning } from '../../../../test/support/processes.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { PreviewServer } from '../../../domain/preview-servers/preview-server.ts';
import { HostDriver } from '../sandbox/host-driver.ts';
import { pickFreePort } from '../sandbox/ports.ts';
import { PreviewServers, type PreviewServersOptions } from './preview-servers.ts';

const SERVE = `
  console.log('up on', process.env.LISTEN);
  const server = require('node:http').createServer((_, answer) => answer.writeHead(404).end());
  server.on('request', ({ url }) => url === '/end' && setTimeout(() => process.exit(3), 50));
  server.listen(Number(process.env.LISTEN));`;

/** A task's folder whose launch file has a server "web" that runs the script. */
async function task(script = SERVE, options: Partial<PreviewServersOptions> = {}) {
  const folder = temporaryFolder();
  const port = await pickFreePort();
  const mark = `LISTEN=${port}`;
  const entry = {
    command: process.execPath,
    args: ['-e', script.replaceAll('\n', ' ')],
    env: { LISTEN: String(port) },
  };
  const names = ['web', 'two', 'three', 'four', 'five'];
  const servers = names.map((name, index) => ({
    name,
    ...entry,
    port: index ? 1024 + index : port,
  }));
  await mkdir(join(folder, '.tarn'));
  await writeFile(join(folder, '.tarn/launch.json'), JSON.stringify({ version: 1, servers }));
  const driver = new HostDriver(join(folder, 'work'));
  await driver.start([], { routerOrigin: 'https://router.example' });
  const place = { driver, guestFolder: folder, hostFolder: folder, environment: 'env-1' };
  const told: PreviewServer['status'][] = [];
  const notices: string[] = [];
  const previews = new PreviewServers({
    place: async () => place,
    approve: async () => {},
    emit: ({ status }) => told.push(status),
    notify: ({ status }, tail) => notices.push(`${status}: ${tail}`),
    language: () => 'en',
    pollMs: 20,
    ...options,
  });
  onTestFinished(async () => {
    await previews.closeAll();
    expect(await stillRunning(mark, PATIENCE_MS)).toEqual([]);
  });
  return { folder, port, place, previews, told, notices };
}

test('a server is ready once it answers, and ends with its chat', async () => {
  const { previews, port, told } = await task();
  const [server, joined] = await Promise.all([
    previews.start('chat', 'web'),
    previews.start('chat', 'web'),
  ]);
  expect(joined).toBe(server);
  expect(server).toMatchObject({ status: 'ready', url: `http://localhost:${port}`, error: null });
  expect((await fetch(`${server.url}/`)).status).toBe(404);
  expect(previews.liveOrigins('chat')).toEqual([`http://localhost:${port}`]);
  expect(previews.logs('chat', 'web')).toBe(`up on ${port}`);

  expect(await previews.start('chat', 'web')).toMatchObject({ status: 'ready' });
  expect(told).toEqual(['starting', 'ready', 'stopped', 'starting', 'ready']);
  await previews.stopChat('chat');
  expect(previews.list('chat')).toEqual([]);
  await expect(fetch(`http://localhost:${port}`)).rejects.toThrow();
});

test('a server that ends by itself tells why, before it was ready and after', async () => {
  const early = await task(`console.log('no config'); process.exit(1)`);
  expect(await early.previews.start('chat', 'web')).toMatchObject({
    status: 'failed',
    error: 'server-exited-before-ready',
    exitCode: 1,
  });
  expect(early.previews.logs('chat', 'web')).toBe('no config');
  expect(early.notices).toEqual([]);

  const late = await task();
  await late.previews.start('chat', 'web');
  await fetch(`http://localhost:${late.port}/end`);
  await expect.poll(() => late.previews.list('chat')[0]?.status).toBe('exited');
  expect(late.notices).toEqual(['ready: ', `exited: up on ${late.port}`]);
});

test('a server that never answers is ended', async () => {
  const { previews } = await task('setInterval(() => {}, 1000)', { readyTimeoutMs: 100 });
  expect(await previews.start('chat', 'web')).toMatchObject({
    status: 'failed',
    error: 'server-not-ready',
  });
});

test('nothing starts once the wait for leave has outlived the environment, the chat or the wish', async () => {
  const abort = new AbortController();
  const state = { environment: 'env-1', usable: true };
  const changes = {
    'task-environment-changed': () => (state.environment = 'env-2'),
    'servers-no-longer-usable': () => (state.usable = false),
    'server-start-cancelled': () => abort.abort(),
  };
  for (const [failure, change] of Object.entries(changes)) {
    const { previews, place, told } = await task(SERVE, {
      place: async () => ({ ...place, environment: state.environment }),
      usable: () => state.usable,
      approve: async () => void change(),
    });
    Object.assign(state, { environment: 'env-1', usable: true });
    await expect(previews.start('chat', 'web', abort.signal)).rejects.toThrow(failure);
    expect(told).toEqual([]);
  }
});

test('a port that somebody else serves, and a fifth server, are refused', async () => {
  const { previews, port } = await task();
  const other = createServer().listen(port, '127.0.0.1');
  onTestFinished(() => void other.close());
  await once(other, 'listening');
  await expect(previews.start('chat', 'web')).rejects.toThrow('port-taken-on-host');

  const busy = await task('setInterval(() => {}, 1000)');
  const starts = ['two', 'three', 'four', 'five'].map(name => busy.previews.start('chat', name));
  await expect.poll(() => busy.previews.list('chat').length).toBe(4);
  await expect(busy.previews.start('chat', 'web')).rejects.toThrow('servers-per-chat-limit');
  await busy.previews.closeAll();
  await Promise.all(starts);
});

test('a launch file that leads elsewhere, or is missing, is told in the language of the user', async () => {
  const { previews, folder } = await task();
  await writeFile(join(folder, 'outside'), '{}');
  const { previews: linked, folder: own } = await task();
  await expect(previews.start('chat', 'other')).rejects.toThrow(
    'В .tarn/launch.json нет сервера «other»; есть: web, two, three, four, five',
  );
  await rm(join(own, '.tarn/launch.json'));
  await expect(linked.start('chat', 'web')).rejects.toThrow('Create it using this example');
  await symlink(join(folder, 'outside'), join(own, '.tarn/launch.json'));
  await expect(linked.start('chat', 'web')).rejects.toThrow('leads outside the task folder');
});
