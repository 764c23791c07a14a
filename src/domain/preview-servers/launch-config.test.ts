import { expect, test } from 'vitest';
import { commandLine, launchFingerprint, parseLaunchConfig } from './launch-config.ts';
import { RingLog } from './ring-log.ts';

const WEB = { name: 'web', command: 'npm', args: ['run', 'dev'], port: 5173 };

test('a server gets what its entry leaves out', () => {
  expect(parseLaunchConfig({ version: 1, servers: [WEB], comment: 'ours' })).toEqual({
    ok: true,
    config: {
      version: 1,
      servers: [{ ...WEB, extraPorts: [], cwd: null, env: {}, readyPath: '/' }],
    },
  });
});

test.each([
  [{ cwd: './app' }],
  [{ cwd: 'a/./b' }],
  [{ readyPath: '/health?full=1' }],
  [{ env: { NODE_ENV: 'development', node_env: 'x' } }],
])('%j is accepted', entry => {
  expect(parseLaunchConfig({ version: 1, servers: [{ ...WEB, ...entry }] }).ok).toBe(true);
});

test.each<[Record<string, unknown>, string, string]>([
  [{ restart: true }, 'unknown-field', ''],
  [{ command: ' ' }, 'command', '.command'],
  [{ command: 'npm\nrm' }, 'command', '.command'],
  [{ args: null }, 'args', '.args'],
  [{ port: 80 }, 'port', '.port'],
  [{ extraPorts: [5173] }, 'duplicate-ports', '.extraPorts'],
  [{ extraPorts: [3129] }, 'reserved-port', '.port'],
  [{ port: 4096 }, 'reserved-port', '.port'],
  ...['app/', '/app', 'C:app', 'a\\b', '../x', ''].map(
    (cwd): [Record<string, unknown>, string, string] => [{ cwd }, 'cwd', '.cwd'],
  ),
  ...['//x', '/a\\b', '/a%5Cb', 'x'].map((readyPath): [Record<string, unknown>, string, string] => [
    { readyPath },
    'ready-path',
    '.readyPath',
  ]),
  [{ env: { '1X': '' } }, 'env-name', '.env'],
  ...['Path', 'ld_preload', 'PYTHONPATH', 'NODE_OPTIONS', 'TARN_PATH_PREPEND'].map(
    (name): [Record<string, unknown>, string, string] => [
      { env: { [name]: '/evil' } },
      'reserved-env',
      '.env',
    ],
  ),
  [{ env: { X: 'a\nb' } }, 'env-value', '.env.X'],
])('%j is refused as "%s"', (entry, code, field) => {
  const parsed = parseLaunchConfig({ version: 1, servers: [{ ...WEB, ...entry }] });
  expect(parsed).toMatchObject({ ok: false, error: { code, field: `servers[0]${field}` } });
});

test('servers share neither a name nor a port', () => {
  const second = (entry: object) =>
    parseLaunchConfig({
      version: 1,
      servers: [WEB, { ...WEB, name: 'Web', port: 3001, ...entry }],
    });
  expect(second({}).ok).toBe(true);
  expect(second({ name: 'web' })).toMatchObject({ error: { code: 'duplicate-name' } });
  expect(second({ extraPorts: [5173] })).toMatchObject({ error: { code: 'port-in-use' } });
});

test('the user reads the command as a shell would take it, and approves all that changes it', () => {
  const entry = {
    ...WEB,
    command: 'npx',
    args: ['serve', 'my dir', "it's", ''],
    extraPorts: [],
    cwd: null,
    env: { B: '1', A: '2' },
    readyPath: '/',
  };
  expect(commandLine(entry)).toBe(`npx serve 'my dir' 'it'\\''s' ''`);
  const print = launchFingerprint(entry);
  expect(launchFingerprint({ ...entry, name: 'other', env: { A: '2', B: '1' } })).toBe(print);
  for (const change of [{ env: { A: '2' } }, { cwd: 'app' }, { port: 1 }, { readyPath: '/x' }]) {
    expect(launchFingerprint({ ...entry, ...change })).not.toBe(print);
  }
});

test('the end of an output begins with a whole line', () => {
  const log = new RingLog(10);
  for (const text of ['first line\n', 'second\n', 'third\n']) log.append(text);
  expect(log.current).toBe('third\n');
  expect(log.tail(1)).toBe('third');
});
