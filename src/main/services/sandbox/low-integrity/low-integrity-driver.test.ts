/** Nothing here runs on Windows: the tests read which command the driver would start there. */
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { DEFAULT_SANDBOX_LIMITS } from '../sandbox-driver.ts';
import {
  COMPILER,
  grant,
  madeUpWindows,
  NETWORK,
  OWN_FOLDERS,
  PROFILE,
  SANDBOX,
} from './fixtures/made-up-windows.ts';

const HELPER = expect.stringMatching(/\\bin\\tarn-sandbox-run-[0-9a-f]{12}\.exe$/);
const HOME = `${SANDBOX}\\home`;

test('the engine starts with few rights, our search program and nothing of the application', async () => {
  const {
    driver: make,
    started,
    lines,
  } = madeUpWindows(temporaryFolder(), { ripgrepDir: 'C:\\App\\rg' });
  const driver = make();
  await driver.start([grant('D:\\a')], NETWORK);
  const command = ['C:\\App\\opencode.exe', 'serve', '--port', '0'];
  const env = {
    OPENCODE_PURE: '1',
    'no-name': 'x',
    TARN_PATH_PREPEND: 'C:\\kit',
    COR_PROFILER_PATH: 'D:\\a\\mine.dll',
  };
  const engine = await driver.spawn({ command, purpose: 'engine', cwd: '/work/chat/x', env });
  const cwd = `${PROFILE}\\work\\chat\\x`;
  const [copy, launched] = started;
  expect(copy?.command).toEqual([
    ...[HELPER, 'run', '--cwd', `${PROFILE}\\work`, '--', 'C:\\Windows\\System32\\robocopy.exe'],
    ...['C:\\App\\rg', `${HOME}\\.cache\\opencode\\bin`, 'rg.exe'],
    ...['/R:0', '/W:0', '/NP', '/NJH', '/NJS'],
  ]);
  expect(lines.at(-1)).toBe('process sandbox: ripgrep prepared outside the token');
  expect(launched?.command).toEqual([HELPER, 'run', '--cwd', cwd, '--', ...command]);
  expect(launched?.place).toMatchObject({ cwd, replaceEnv: true });
  expect(launched?.place.env).toEqual({
    SystemRoot: 'C:\\Windows',
    windir: 'C:\\Windows',
    ComSpec: 'C:\\Windows\\System32\\cmd.exe',
    PATH: 'C:\\kit;C:\\bin',
    PATHEXT: '.COM;.EXE;.BAT;.CMD',
    USERPROFILE: HOME,
    HOME,
    HOMEDRIVE: 'C:',
    HOMEPATH: HOME.slice(2),
    APPDATA: `${HOME}\\AppData\\Roaming`,
    LOCALAPPDATA: `${HOME}\\AppData\\Local`,
    TEMP: `${SANDBOX}\\tmp`,
    TMP: `${SANDBOX}\\tmp`,
    HTTP_PROXY: 'http://tarn:secret@127.0.0.1:4000',
    HTTPS_PROXY: 'http://tarn:secret@127.0.0.1:4000',
    http_proxy: 'http://tarn:secret@127.0.0.1:4000',
    https_proxy: 'http://tarn:secret@127.0.0.1:4000',
    NO_PROXY: 'localhost,127.0.0.1',
    no_proxy: 'localhost,127.0.0.1',
    OPENCODE_PURE: '1',
  });
  await driver.stop();
  expect(await engine.exited).toBeNull();
});

test('servers and terminals run through the interpreter of Windows, on ports of their own', async () => {
  const { driver: make, started } = madeUpWindows(temporaryFolder());
  const driver = make();
  await driver.start([grant('D:\\a')], NETWORK);
  const server = await driver.spawnServer({ command: ['npm', 'start'], cwd: 'D:\\a', port: 5173 });
  expect(server).toMatchObject({ url: 'http://localhost:5173', reachableFromAgent: true });
  const interpreter = 'C:\\Windows\\System32\\cmd.exe';
  expect(started.at(-1)?.command).toEqual([
    ...[HELPER, 'run', '--cwd', 'D:\\a', '--'],
    ...[interpreter, '/d', '/v:off', '/s', '/c', 'npm', 'start'],
  ]);
  await driver.spawn({ command: ['lsp', '--port=0'] });
  expect(started.at(-1)?.command.at(-1)).toMatch(/^--port=[1-9]\d+$/);
  const { file, args, env } = await driver.terminal('/work/chat/../../x');
  expect([file, ...args]).toEqual([HELPER, 'run', '--cwd', `${PROFILE}\\work`, '--', interpreter]);
  expect(env).toMatchObject({ PROMPT: '$P$G' });
  await driver.stop();
});

test('nothing starts any more that was being prepared when the sandbox was stopped', async () => {
  let free = () => {};
  const asked = Promise.withResolvers<void>();
  const { driver: make, started } = madeUpWindows(temporaryFolder(), {
    assertPortFree: () => {
      asked.resolve();
      return new Promise(resolve => {
        free = resolve;
      });
    },
  });
  const driver = make();
  await driver.start([], NETWORK);
  const server = driver.spawnServer({ command: ['npm'], port: 5173 });
  await asked.promise;
  await driver.stop();
  await driver.start([], NETWORK);
  free();
  await expect(server).rejects.toThrow('process sandbox is stopping');
  expect(started).toEqual([]);
});

test('a link opens no more than the grant that it leads into, and none leads out of a grant', async () => {
  const { driver: make, links, labelled } = madeUpWindows(temporaryFolder());
  const driver = make();
  const mounts = [grant('D:\\a'), grant('D:\\a\\link'), grant('D:\\b', 'ro')];
  links.set('D:\\a\\link', 'D:\\b');
  await driver.start(mounts, NETWORK);
  expect([...labelled]).toEqual([...OWN_FOLDERS, 'D:\\a']);

  links.set('D:\\a\\link', 'D:\\c');
  await expect(driver.start([...mounts, grant('D:\\c\\x')], NETWORK)).rejects.toThrow(
    'grant was replaced by a symlink/rename: D:\\a\\link resolves to D:\\c',
  );
  links.set('D:\\c', `${PROFILE}\\keys`);
  await expect(driver.start([grant('D:\\c', 'ro')], NETWORK)).rejects.toThrow("the app's own data");
  expect(driver.mounts).toEqual(mounts);
});

test('paths mean the same inside and outside, where the sandbox may go', async () => {
  const driver = madeUpWindows(temporaryFolder()).driver();
  await driver.start([grant('D:\\a')], NETWORK);
  for (const [guest, host] of [
    ['/work', `${PROFILE}\\work`],
    ['/work/one/two', `${PROFILE}\\work\\one\\two`],
    ['/work/../x', null],
    ['/work\\..\\x', null],
    ['/workshop', null],
    ['d:/A/x.txt', 'd:\\A\\x.txt'],
    ['D:\\b', null],
  ] as const) {
    expect([guest, driver.hostPath(guest)]).toEqual([guest, host]);
  }
  expect(driver.guestPath('D:\\a\\x')).toBe('D:\\a\\x');
  expect(driver.guestPath('D:\\a\\..\\b')).toBeNull();
});

test('the program is built once for each version, and a build that failed leaves none', async () => {
  const windows = madeUpWindows(temporaryFolder());
  const { trouble, files, write } = windows;
  const old = `${SANDBOX}\\bin\\tarn-sandbox-run-0123456789ab.exe`;
  write(old);
  const prepare = () => windows.driver().prepare(DEFAULT_SANDBOX_LIMITS, () => {});
  trouble.fails = () => true;
  await expect(prepare()).rejects.toThrow('helper build failed: error CS1002');
  expect((await windows.driver().preflight()).detail).toContain(
    `helper to compile with ${COMPILER}`,
  );
  trouble.fails = () => false;
  await prepare();
  expect(await files.exists(old)).toBe(false);
  await files.remove(COMPILER);
  await prepare();
  expect((await windows.driver().preflight()).detail).toBe('low-integrity token (helper compiled)');
  const { ok, detail } = await madeUpWindows(temporaryFolder(), { env: { WINDIR: 'E:\\' } })
    .driver()
    .preflight();
  expect([ok, detail]).toEqual([false, expect.stringContaining('enable the .NET Framework 4.8')]);
});
