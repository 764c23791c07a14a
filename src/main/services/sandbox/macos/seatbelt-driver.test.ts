/** Nothing here runs on macOS: the tests read which command the driver would start there. */
import { expect, test } from 'vitest';
import { execCollect, launch } from '../child-process.ts';
import type { ExecResult, NetworkSetup } from '../sandbox-driver.ts';
import { SeatbeltDriver, type SeatbeltDriverOptions } from './seatbelt-driver.ts';

const NETWORK: NetworkSetup = {
  routerOrigin: 'https://router.example',
  proxy: { host: '127.0.0.1', port: 4000, token: 'secret' },
  relay: { host: '127.0.0.1', port: 4001 },
};
const REAL_PATHS: Readonly<Record<string, string>> = {
  '/Users/me/notes': '/Users/me/Documents/Notes',
  '/opt/homebrew/bin/npm': '/opt/homebrew/lib/npm-cli.js',
};
const DONE: ExecResult = { code: 0, stdout: '', stderr: '', timedOut: false };

type Started = readonly [command: readonly string[], options: Record<string, unknown>];

/** `started` keeps what the driver starts, in the place of which something harmless runs. */
function macDriver(options: Partial<SeatbeltDriverOptions> = {}) {
  const started: Started[] = [];
  const removed: string[] = [];
  const driver = new SeatbeltDriver({
    userDataDir: '/Users/me/Verdal',
    workRoot: '/Users/me/Verdal/work',
    homeDir: '/Users/me',
    platform: 'darwin',
    realpath: path => REAL_PATHS[path] ?? path,
    exists: async path => path in REAL_PATHS,
    pickPort: async () => 4100,
    assertPortFree: async () => {},
    fs: {
      async makeFolder() {},
      async remove(path) {
        removed.push(path);
      },
    },
    async spawn(command, place = {}) {
      started.push([command, { ...place }]);
      return launch(['sleep', '60']);
    },
    async exec(command, place = {}) {
      started.push([command, { ...place }]);
      return DONE;
    },
    ...options,
  });
  const last = () => {
    const [[, , profile = '', ...command] = [], place = {}] = started.at(-1) ?? [];
    return { profile, command, place, network: profile.match(/network-.*/g) };
  };
  return { driver, started, removed, last };
}

test('the engine listens where its profile lets it, and knows nothing of the application', async () => {
  const { driver, last } = macDriver();
  await driver.start([{ hostPath: '/Users/me/notes', guestPath: '', mode: 'ro' }], NETWORK);
  const command = ['/Apps/opencode', 'serve', '--hostname', '0.0.0.0', '--port', '0'];
  const env = { HOME: '/elsewhere', 'NO-NAME': 'x', TARN_PATH_PREPEND: '/kit' };
  const engine = await driver.spawn({ command, purpose: 'engine', cwd: '/work/chat', env });
  expect(last().command).toEqual([
    '/Apps/opencode',
    ...['serve', '--hostname', '127.0.0.1', '--port', '4100'],
  ]);
  expect(last().network).toEqual([
    'network-bind (local tcp "localhost:4100"))',
    'network-inbound (local tcp "localhost:4100"))',
    'network-outbound (remote tcp "localhost:4000"))',
    'network-outbound (remote tcp "localhost:4001"))',
  ]);
  expect(last().profile).toContain('(subpath "/Users/me/Documents/Notes")');
  expect(last().place).toMatchObject({ cwd: '/Users/me/Verdal/work/chat', replaceEnv: true });
  expect(last().place.env).toEqual({
    PATH: '/kit:/usr/bin:/bin:/usr/sbin:/sbin:/opt/homebrew/bin:/usr/local/bin',
    HOME: '/elsewhere',
    TMPDIR: '/Users/me/Verdal/sandbox/seatbelt/home/tmp',
    TMPPREFIX: '/Users/me/Verdal/sandbox/seatbelt/home/tmp/zsh',
    LANG: 'en_US.UTF-8',
    TERM: 'xterm-256color',
    HTTP_PROXY: 'http://tarn:secret@127.0.0.1:4000',
    HTTPS_PROXY: 'http://tarn:secret@127.0.0.1:4000',
    http_proxy: 'http://tarn:secret@127.0.0.1:4000',
    https_proxy: 'http://tarn:secret@127.0.0.1:4000',
    NO_PROXY: 'localhost,127.0.0.1',
    no_proxy: 'localhost,127.0.0.1',
  });

  await driver.stop();
  expect(await engine.exited).toBeNull();
  await expect(driver.spawn({ command })).rejects.toThrow('sandbox-stopping');
});

test('a preview server is found on the path of the sandbox, and may use its own ports', async () => {
  const { driver, last, started } = macDriver();
  await driver.start([], { routerOrigin: NETWORK.routerOrigin });
  const server = await driver.spawnServer({ command: ['npm', 'run', 'dev'], port: 5173 });
  expect(server).toMatchObject({ url: 'http://localhost:5173', reachableFromAgent: false });
  expect(last().command).toEqual(['/opt/homebrew/lib/npm-cli.js', 'run', 'dev']);
  expect(last().network).toEqual([
    'network-bind (local tcp "localhost:5173"))',
    'network-inbound (local tcp "localhost:5173"))',
    'network-outbound (remote tcp "localhost:5173"))',
  ]);
  const before = started.length;
  for (const [name, failure] of [
    ['npm run', 'sandbox-command-not-found: npm run'],
    ['yarn', 'sandbox-command-not-in-path: yarn'],
    ['/Users/me/serve', 'it holds the whole home folder'],
  ] as const) {
    await expect(driver.spawnServer({ command: [name], port: 5174 })).rejects.toThrow(failure);
  }
  expect(started).toHaveLength(before);
  await driver.stop();
});

test('of the data of the application, agents get their memory and no more', async () => {
  const { driver, removed } = macDriver();
  const memory = { hostPath: '/Users/me/Verdal/memory', guestPath: '', mode: 'rw' } as const;
  await driver.start([memory], NETWORK);
  const secrets = { ...memory, hostPath: '/Users/me/Verdal/keys' };
  await expect(driver.start([memory, secrets], NETWORK)).rejects.toThrow("the app's own data");
  expect(driver.mounts).toEqual([memory]);
  expect(driver.guestPath('/Users/me/Verdal/memory/../keys')).toBeNull();
  expect(driver.hostPath('/work/chat/a.txt')).toBe('/Users/me/Verdal/work/chat/a.txt');
  await driver.recreate();
  expect(removed).toEqual(['/Users/me/Verdal/sandbox/seatbelt/home']);
});

const FAILED = { ...DONE, code: 1 };
test.each<[string, Partial<SeatbeltDriverOptions>, object]>([
  [
    'another system',
    { platform: 'linux' },
    { reason: 'tool-missing', detail: 'Seatbelt driver is macOS only' },
  ],
  [
    'no sandbox-exec',
    { exec: () => execCollect(['/no/sandbox-exec']) },
    { reason: 'tool-missing', detail: 'sandbox-exec not found (deprecated by Apple)' },
  ],
  [
    'a profile that is refused',
    { exec: async () => ({ ...FAILED, stderr: ' line 3: unbound variable\n' }) },
    { reason: 'unknown', detail: 'line 3: unbound variable' },
  ],
  [
    'a profile that keeps nothing out',
    {},
    { reason: 'unknown', detail: 'sandbox-exec does not enforce the profile' },
  ],
  [
    'a sandbox that works',
    { exec: async command => (command.includes('/bin/ls') ? FAILED : DONE) },
    { ok: true, reason: null },
  ],
])('the preflight check tells of %s', async (_, options, result) => {
  expect(await macDriver(options).driver.preflight()).toMatchObject(result);
});
