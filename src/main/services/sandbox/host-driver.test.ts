import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { afterEach, expect, test, vi } from 'vitest';
import { processesWith } from '../../../../test/support/processes.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { HostDriver } from './host-driver.ts';
import { pickFreePort } from './ports.ts';
import type { ChildHandle, NetworkSetup } from './sandbox-driver.ts';

const ENGINE = join(process.cwd(), 'node_modules/opencode-linux-x64/bin/opencode');
const NETWORK: NetworkSetup = {
  routerOrigin: 'https://router.example',
  proxy: { host: '127.0.0.1', port: 4000, token: 'a@b:c' },
  relay: { host: '127.0.0.1', port: 4001 },
  hostBridge: { host: '10.0.0.1', port: 4002 },
};

afterEach(() => vi.unstubAllEnvs());

async function startedDriver(options = {}): Promise<HostDriver> {
  const driver = new HostDriver(join(temporaryFolder(), 'work'), options);
  await driver.start([], NETWORK);
  return driver;
}

test('the engine runs as a process of the user, and leaves nothing behind', async () => {
  const home = temporaryFolder();
  const mark = `LOGNAME=${randomUUID()}`;
  const driver = new HostDriver(join(home, 'work'));
  await driver.prepare({ cpu: 2, memoryMb: 4096, diskGb: 20 }, () => {});
  const engine = await driver.spawn({
    command: [ENGINE, 'serve', '--hostname', '127.0.0.1', '--port', '0'],
    purpose: 'engine',
    env: {
      LOGNAME: mark.slice('LOGNAME='.length),
      OPENCODE_SERVER_PASSWORD: 'secret',
      HOME: home,
      XDG_CONFIG_HOME: join(home, 'config'),
      XDG_CACHE_HOME: join(home, 'cache'),
      XDG_DATA_HOME: join(home, 'data'),
      XDG_STATE_HOME: join(home, 'state'),
    },
  });
  try {
    const health = `${driver.reachGuestPort(await portToldBy(engine))}/global/health`;
    expect((await fetch(health)).status).toBe(401);
    const authorization = `Basic ${btoa('opencode:secret')}`;
    expect((await fetch(health, { headers: { authorization } })).status).toBe(200);
    expect(processesWith(mark)).not.toEqual([]);
  } finally {
    await engine.kill();
  }
  expect(processesWith(mark)).toEqual([]);
});

test('a child gets the variables of the list and its own, and the proxy above all', async () => {
  vi.stubEnv('TARN_SECRET', 'of the application');
  vi.stubEnv('LANG', 'C.UTF-8');
  const driver = await startedDriver();
  const env = {
    HTTP_PROXY: 'http://elsewhere',
    TARN_PATH_PREPEND: '/first',
    TOPIC: 'rivers',
    lower: 'x',
  };
  const { stdout } = await driver.exec({ command: ['/usr/bin/env'], env });
  const seen = Object.fromEntries(stdout.split('\n').map(line => line.split(/=(.*)/s)));
  expect(seen).toMatchObject({
    LANG: 'C.UTF-8',
    TOPIC: 'rivers',
    PATH: `/first:${process.env.PATH}`,
    HTTP_PROXY: 'http://tarn:a%40b%3Ac@127.0.0.1:4000',
    NO_PROXY: '127.0.0.1,localhost,10.0.0.1',
  });
  for (const name of ['TARN_SECRET', 'TARN_PATH_PREPEND', 'lower'])
    expect(seen[name]).toBeUndefined();
});

test('on Windows the path variable has one spelling, whatever the application was given', async () => {
  vi.stubEnv('PATH', undefined);
  vi.stubEnv('path', 'C:\\Tools');
  const { env } = await new HostDriver('C:\\work', { platform: 'win32' }).terminal();
  expect(env?.PATH).toBe('C:\\Tools');
  expect(env).not.toHaveProperty('path');
});

test('only a server that is neither the engine nor a preview is given a port', async () => {
  const driver = await startedDriver();
  const command = ['echo', '--port', '0'];
  const [engine, other, preview] = await Promise.all([
    driver.spawn({ command, purpose: 'engine' }),
    driver.spawn({ command }),
    driver.spawnServer({ command, port: await pickFreePort() }).then(server => server.process),
  ]);
  expect(await firstLine(engine)).toBe('--port 0');
  expect(await firstLine(other)).toMatch(/^--port [1-9]\d+$/);
  expect(await firstLine(preview)).toBe('--port 0');
});

test.each(['127.0.0.1', '::1'])(
  'a preview does not start where a program listens on %s',
  async host => {
    const taken = createServer().listen(0, host);
    await once(taken, 'listening');
    const driver = await startedDriver();
    const { port } = taken.address() as { readonly port: number };
    const start = driver.spawnServer({ command: ['echo'], port });
    await expect(start).rejects.toThrow('port-taken-by-program');
    taken.close();
  },
);

test('on Windows a preview starts through the command interpreter', async () => {
  vi.stubEnv('ComSpec', '/bin/echo');
  const driver = await startedDriver({ platform: 'win32' });
  const command = ['npm', 'run', 'dev & test', ''];
  const server = await driver.spawnServer({ command, port: await pickFreePort() });
  expect(await firstLine(server.process)).toBe('/d /v:off /s /c "npm run "dev & test" """');
});

test('what cannot start fails, also in a folder that is missing', async () => {
  const driver = await startedDriver();
  await expect(driver.spawn({ command: [] })).rejects.toThrow('empty command');
  await expect(driver.spawn({ command: ['no-such-program'] })).rejects.toThrow('ENOENT');
  await expect(driver.spawn({ command: ['echo'], cwd: '/no/such' })).rejects.toThrow('ENOENT');
});

test('guests see the work folder and what was granted at the last start', async () => {
  const driver = await startedDriver();
  expect(await driver.health()).toMatchObject({ kind: 'ready', uptimeSec: 0 });
  expect(driver.guestUrl('bridge')).toBe('http://10.0.0.1:4002');
  await driver.start([{ hostPath: '/srv/notes', guestPath: '', mode: 'rw' }], NETWORK);
  expect(driver.guestPath(`${driver.workdir}/chat`)).toBe(`${driver.workdir}/chat`);
  expect(driver.hostPath('/srv/notes/a')).toBe('/srv/notes/a');
  expect(driver.guestPath('/srv/notes/../keys')).toBeNull();
  await driver.stop();
  expect(await driver.health()).toEqual({ kind: 'idle' });
});

async function portToldBy(engine: ChildHandle): Promise<number> {
  for await (const line of createInterface(engine.stdout)) {
    const port = /listening on http:\/\/127\.0\.0\.1:(\d+)/.exec(line)?.[1];
    if (port) return Number(port);
  }
  throw new Error('the engine ended');
}

async function firstLine({ stdout }: ChildHandle): Promise<string | undefined> {
  for await (const line of createInterface(stdout)) return line;
  return undefined;
}
