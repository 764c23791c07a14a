import { mkdirSync, rmSync, symlinkSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { standInWsl } from '../../../../../test/support/virtual-machine/stand-in-wsl.ts';
import { pickFreePort } from '../ports.ts';
import { DEFAULT_SANDBOX_LIMITS } from '../sandbox-driver.ts';

const NETWORK = { routerOrigin: 'https://router.test' };
const isRoot = process.getuid?.() === 0;

test.each([
  ['0x8007019e', 'wsl-missing'],
  ['0x80370102', 'virtualization-off'],
  ['Подсистема Windows для Linux не установлена.', 'wsl-missing'],
  ['Включите виртуализацию в BIOS.', 'virtualization-off'],
  ['Wsl/Service/E_UNEXPECTED', 'unknown'],
])('a computer that says "%s" has no virtual machine: %s', async (says, reason) => {
  const wsl = standInWsl();
  wsl.fail({ call: '--status', says });
  const driver = wsl.driver({ path: '', sha256: '' });
  expect(await driver.preflight()).toEqual({ ok: false, reason, detail: says });
});

test('a machine that was never made can be stopped, in whatever language Windows says so', async () => {
  const wsl = standInWsl();
  const says = 'Es gibt keine Distribution mit dem angegebenen Namen.';
  wsl.fail({ call: '--terminate', code: 255, says });
  await wsl.driver({ path: '', sha256: '' }).stop();
});

test.runIf(isRoot)('the machine follows the version of its image', async () => {
  const wsl = standInWsl();
  const first = wsl.driver(await wsl.image('1'));
  await first.prepare(DEFAULT_SANDBOX_LIMITS, () => {});
  await first.start([], NETWORK);
  const mark = { command: ['touch', '/home/agent/mark'] };
  const isThere = { command: ['test', '-f', '/home/agent/mark'] };
  await first.exec(mark);
  // Of an application that was killed.
  const left = await first.spawn({ command: ['sleep', '1000'] });

  const next = await wsl.image('2');
  const damaged = wsl.driver({ ...next, sha256: 'other' }, { imageVersion: async () => '2' });
  const preparation = damaged.prepare(DEFAULT_SANDBOX_LIMITS, () => {});
  await expect(preparation).rejects.toThrow('rootfs checksum mismatch');
  const same = wsl.driver(next, { imageVersion: async () => '1' });
  await same.prepare(DEFAULT_SANDBOX_LIMITS, () => {});
  await same.start([], NETWORK);
  await left.exited;
  expect(await same.exec(isThere)).toMatchObject({ code: 0 });

  const stages: string[] = [];
  const second = wsl.driver(next, { imageVersion: async () => '2' });
  await second.prepare(DEFAULT_SANDBOX_LIMITS, stage => stages.push(stage));
  expect(new Set(stages)).toEqual(new Set(['import', 'start']));
  await second.start([], NETWORK);
  expect(await second.exec(isThere)).toMatchObject({ code: 1 });
});

test.runIf(isRoot)('a folder to read stays so inside one to write to', async () => {
  const wsl = standInWsl();
  const driver = wsl.driver(await wsl.image());
  const outer = join(wsl.state, 'My project');
  const inner = join(outer, 'docs');
  mkdirSync(inner, { recursive: true });
  await driver.prepare(DEFAULT_SANDBOX_LIMITS, () => {});
  await driver.start(
    [
      { hostPath: outer, guestPath: '', mode: 'rw' },
      { hostPath: inner, guestPath: '', mode: 'ro' },
    ],
    NETWORK,
  );
  const cwd = driver.guestPath(outer) ?? '';
  const tries = 'touch kept; touch docs/lost || echo refused';
  const { stdout } = await driver.exec({ command: ['sh', '-c', tries], cwd });
  expect(stdout).toBe('refused\n');
  expect(driver.hostPath(`${cwd}/kept`)).toBe(join(outer, 'kept'));
  expect(driver.guestPath(wsl.state)).toBeNull();
  expect(await driver.exec({ command: ['true'], cwd: '/nowhere' })).toMatchObject({ code: 1 });

  // An agent may put a link in the place of a folder inside its own.
  rmSync(inner, { recursive: true });
  symlinkSync(wsl.state, inner);
  const start = driver.start([{ hostPath: inner, guestPath: '', mode: 'rw' }], NETWORK);
  await expect(start).rejects.toThrow('leads elsewhere');
});

test.runIf(isRoot)(
  'a preview server holds its port, and ends when nobody could reach it',
  async () => {
    const wsl = standInWsl();
    const taken = createServer().listen(0, '127.0.0.1');
    onTestFinished(() => void taken.close());
    let isTaken = false;
    const pickPort = () => (isTaken ? portOf(taken) : pickFreePort());
    const driver = wsl.driver(await wsl.image(), { pickPort });
    await driver.prepare(DEFAULT_SANDBOX_LIMITS, () => {});
    await driver.start([], NETWORK);
    // Many servers listen where "localhost" leads first.
    const command = ['socat', 'TCP6-LISTEN:5173,bind=[::1],fork', 'SYSTEM:echo hello'];
    const server = await driver.spawnServer({ command, port: 5173 });
    const answer = () => text(connect(Number(new URL(server.url).port), '127.0.0.1'));
    await expect.poll(answer).toBe('hello\n');
    const other = driver.spawnServer({ command, port: 5173 });
    await expect(other).rejects.toThrow('port-taken-by-preview');

    await server.process.kill();
    isTaken = true;
    const unreachable = await driver.spawnServer({ command, port: 5173 });
    const complaints = text(unreachable.process.stderr);
    expect(await unreachable.process.exited).not.toBe(0);
    expect(await complaints).toContain('bridge listener exited');
  },
);

async function portOf(server: Server): Promise<number> {
  const address = server.address();
  return typeof address === 'object' && address ? address.port : 0;
}
