import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { Screen } from '../../../test/support/desktop/screen.ts';
import { errorBoxCalls, showErrorBox } from './error-box.ts';
import { startVirtualDisplay, type VirtualDisplay } from './virtual-display.ts';

let screen: VirtualDisplay;

beforeAll(async () => {
  screen = await startVirtualDisplay();
});
afterAll(() => screen.stop());
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test('the box waits for its user, and however long the text its button stays on the screen', async () => {
  vi.stubEnv('DISPLAY', screen.display);
  vi.stubEnv('LANG', undefined);
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  let closed = false;
  const text = `<b>${'a long story '.repeat(200)}${'x'.repeat(3000)}\n${'line\n'.repeat(100)}`;
  const box = showErrorBox('linux', 'Tarn Verdal', text).then(() => {
    closed = true;
  });

  const window = await new Screen(screen.display).window('Tarn Verdal');
  const geometry = execFileSync('xdotool', ['getwindowgeometry', '--shell', window], {
    encoding: 'utf8',
  });
  expect(Number(/WIDTH=(\d+)/.exec(geometry)?.[1])).toBeLessThan(1920);
  expect(Number(/HEIGHT=(\d+)/.exec(geometry)?.[1])).toBeLessThan(1080);
  expect(closed).toBe(false);

  execFileSync('xdotool', ['windowactivate', '--sync', window, 'key', 'Escape']);
  await box;
  expect(complaint).not.toHaveBeenCalled();
});

test('the box does not outlive a process that is killed', async () => {
  const program = `
    import { showErrorBox } from ${JSON.stringify(import.meta.resolve('./error-box.ts'))};
    await showErrorBox('linux', 'Orphan', 'text');
  `;
  const env = { ...process.env, DISPLAY: screen.display };
  const owner = spawn(process.execPath, ['--input-type=module', '-e', program], { env });
  await new Screen(screen.display).window('Orphan');
  owner.kill('SIGKILL');
  const search = () => spawnSync('xdotool', ['search', '--name', '^Orphan$'], { env }).status;
  await expect.poll(search).toBe(1);
});

test.each([
  ['without a display', { DISPLAY: ':4000', WAYLAND_DISPLAY: '' }],
  ['without any program for it', { PATH: '/nowhere' }],
])('%s the error goes to standard error', async (_, env) => {
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value);
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  await showErrorBox('linux', 'Tarn Verdal', 'no browser');
  expect(complaint).toHaveBeenCalledExactlyOnceWith('Tarn Verdal: no browser');
});

test.each(['linux', 'darwin', 'win32'] as const)('on %s no text becomes part of a script', os => {
  const text = `" & (do shell script "id") & "$(id)`;
  for (const { args, env = {}, input } of errorBoxCalls(os, 'Tarn Verdal', text)) {
    const values = [...args, ...Object.values(env), input];
    const holders = values.filter(value => value?.includes('do shell script "id"'));
    expect([text, `--text=${text}`]).toContain(holders.join());
  }
});
