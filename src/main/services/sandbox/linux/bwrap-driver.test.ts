import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { pickFreePort } from '../ports.ts';
import { DEFAULT_SANDBOX_LIMITS, type ExecResult } from '../sandbox-driver.ts';
import { BwrapDriver, type BwrapDriverOptions } from './bwrap-driver.ts';
import { SECCOMP_FILTER_ENV, SECCOMP_LAUNCHER } from './guest-wrapper.ts';

const ABSENT: ExecResult = { code: null, stdout: '', stderr: 'spawn ENOENT', timedOut: false };
const says = (stdout: string): ExecResult => ({ code: 0, stdout, stderr: '', timedOut: false });
const fails = (stderr: string): ExecResult => ({ code: 1, stdout: '', stderr, timedOut: false });

test.runIf(process.arch === 'x64').each([
  ['ptrace', 'syscall(101, 0, 0, 0, 0)', 1],
  ['a namespace of its own', 'syscall(272, 0x10000000)', 1],
  ['a socket to the host of a virtual machine', 'syscall(41, 40, 1, 0)', 1],
  ['keys typed into the terminal', 'syscall(16, 0, 0x5412, 0)', 1],
  ['clone3', 'syscall(435, 0, 0)', 38],
])('the kernel refuses %s', async (_, call, errno) => {
  const { run } = await started();
  expect(await run(['/usr/bin/perl', '-e', `${call}; print $! + 0`])).toBe(String(errno));
});

test('a call by the numbers of another interface ends the program', async () => {
  const { driver } = await started();
  const call = 'kill 0, $$; syscall(0x40000027); print "alive"';
  const { stdout } = await driver.exec({ command: ['/usr/bin/perl', '-e', call] });
  expect(stdout).toBe('');
});

test('a guest gets no file that was open when the application was started', async () => {
  const { dataDir } = await started();
  const filter = join(dataDir, 'sandbox/bwrap/state/seccomp.bpf');
  const show = ['--ro-bind', '/', '/', '--proc', '/proc', '--seccomp', '3', 'ls', '/proc/self/fd'];
  const { stdout } = spawnSync('bash', ['--norc', '-c', SECCOMP_LAUNCHER, '', ...show], {
    env: { PATH: process.env.PATH, [SECCOMP_FILTER_ENV]: filter },
    stdio: [...Array(12).fill('pipe'), openSync('/', 'r')],
    encoding: 'utf8',
  });
  // The last is the list itself.
  expect(stdout).toBe('0\n1\n2\n3\n');
});

test('a granted folder that became another place is left out, and others stay', async () => {
  const home = temporaryFolder();
  const [moved, kept, secret] = [join(home, 'moved'), join(home, 'kept'), join(home, 'secret')];
  for (const path of [moved, kept, secret]) mkdirSync(path);
  writeFileSync(join(kept, 'note'), 'kept');
  writeFileSync(join(secret, 'note'), 'secret');
  const { run, log } = await started({ homeDir: home }, [moved, kept]);
  renameSync(moved, join(home, 'elsewhere'));
  symlinkSync(secret, moved);
  const notes = `cat ${moved}/note ${kept}/note 2>/dev/null; true`;
  expect(await run(['/bin/sh', '-c', notes])).toBe('kept');
  expect(log).toEqual([
    `bwrap: granted folder ${moved} resolves to ${secret}, outside the granted folder (renamed or replaced by a symlink); left out`,
  ]);
});

test('a folder granted by the name of a link is found under its real path', async () => {
  const home = temporaryFolder();
  mkdirSync(join(home, 'real'));
  symlinkSync('real', join(home, 'link'));
  const { driver } = await started({ homeDir: home }, [join(home, 'link')]);
  expect(driver.guestPath(join(home, 'link/a'))).toBe(join(home, 'real/a'));
  expect(driver.guestPath(home)).toBeNull();
});

test.each(['TCP4-LISTEN:PORT,bind=127.0.0.1', 'TCP6-LISTEN:PORT,bind=[::1]'])(
  'a preview server at %s answers this computer and the agent, until it ends',
  async address => {
    const { driver } = await started();
    const port = await pickFreePort();
    const answering = [
      'socat',
      `${address.replace('PORT', String(port))},fork,reuseaddr`,
      'SYSTEM:echo hello',
    ];
    const server = await driver.spawnServer({ command: answering, port });
    await expect.poll(() => textAt(server.url)).toBe('hello\n');
    const agent = await driver.spawn({
      command: ['/bin/sh', '-c', `until socat -u TCP:127.0.0.1:${port} -; do sleep 0.1; done 2>&-`],
    });
    expect(String(await once(agent.stdout, 'data'))).toBe('hello\n');
    const another = () => driver.spawnServer({ command: ['true'], port });
    await expect(another()).rejects.toThrow('port-taken-by-preview');

    await server.process.kill();
    expect(await textAt(server.url)).toBe('');
    await (await another()).process.exited;
  },
);

test('a preview server is no way to look into folders that were not granted', async () => {
  const home = temporaryFolder();
  const [granted, secret] = [join(home, 'granted'), join(home, 'secret')];
  for (const path of [granted, secret]) mkdirSync(path);
  writeFileSync(join(secret, 'program'), '#!/bin/sh', { mode: 0o755 });
  const { driver } = await started({ homeDir: home }, [granted]);
  for (const folder of [secret, `${granted}/../secret`, `/usr/..${secret}`]) {
    const program = `${folder}/program`;
    await expect(driver.spawnServer({ command: [program], port: 1 })).rejects.toThrow(
      `sandbox-command-not-found: ${program}`,
    );
  }
});

test('nothing runs or lies about after a stop, and a new start works', async () => {
  const runtimeDir = temporaryFolder();
  chmodSync(runtimeDir, 0o700);
  const { driver, run, start, dataDir } = await started({ env: { XDG_RUNTIME_DIR: runtimeDir } });
  const child = await driver.spawn({ command: ['/bin/sleep', '60'] });
  await expect(driver.stop()).resolves.toBeUndefined();
  expect(await child.exited).not.toBe(0);
  await expect(driver.spawn({ command: ['/bin/true'] })).rejects.toThrow('sandbox-stopping');
  const own = readdirSync(join(dataDir, 'sandbox/bwrap/state'));
  expect(own.filter(name => name.startsWith('env-'))).toEqual([]);
  const [folder = ''] = readdirSync(join(runtimeDir, 'tarn-verdal'));
  expect(readdirSync(join(runtimeDir, 'tarn-verdal', folder))).toEqual([]);
  await start();
  expect(await run(['/bin/echo', 'again'])).toBe('again\n');
});

test('a guest that is only being made when its program is killed goes with it', async () => {
  const { driver, dataDir } = await started();
  const child = await driver.spawn({ command: ['/bin/sleep', '60'] });
  const children = `/proc/${child.pid}/task/${child.pid}/children`;
  // Without a pause: it takes but a few milliseconds to make one.
  let guest = '';
  while (guest === '') guest = readFileSync(children, 'utf8').trim();
  while (!readFileSync(`/proc/${guest}/mountinfo`, 'utf8').includes('newroot'));
  process.kill(child.pid ?? 0, 'SIGKILL');
  await expect.poll(() => spawnSync('pgrep', ['-f', dataDir]).stdout.toString()).toBe('');
});

test.each([
  ['without bubblewrap', { bwrap: ABSENT }, 'tool-missing', 'sudo apt install bubblewrap socat'],
  ['with an old one', { bwrap: says('bubblewrap 0.3.3') }, 'tool-missing', '0.4.0+ required'],
  ['without socat', { socat: ABSENT }, 'tool-missing', 'sudo apt install socat'],
  [
    'where namespaces are forbidden',
    { unshare: fails('No permissions') },
    'unknown',
    'No permissions',
  ],
  [
    'where the kernel refuses the filter',
    { seccomp: fails('prctl') },
    'unknown',
    'seccomp filter: prctl',
  ],
])('%s the level is unavailable, and its reason says why', async (_, answers, reason, detail) => {
  const exec: BwrapDriverOptions['exec'] = async command => {
    const line = command.join(' ');
    const asked = Object.entries({
      seccomp: line.includes('--seccomp'),
      unshare: line.includes('--unshare-all'),
      bwrap: command[0] === 'bwrap',
      socat: command[0] === 'socat',
    }).find(([, isAsked]) => isAsked);
    const known: Partial<Record<string, ExecResult>> = answers;
    return known[asked?.[0] ?? ''] ?? says('bubblewrap 0.12.0');
  };
  const options = { userDataDir: temporaryFolder(), log() {}, exec };
  const preflight = await new BwrapDriver(options).preflight();
  expect(preflight).toMatchObject({ ok: false, reason, detail: expect.stringContaining(detail) });
});

/** A driver at work, which ends with the test. */
async function started(options: Partial<BwrapDriverOptions> = {}, granted: readonly string[] = []) {
  const dataDir = temporaryFolder();
  const log: string[] = [];
  const driver = new BwrapDriver({ userDataDir: dataDir, log: line => log.push(line), ...options });
  const mounts = granted.map(hostPath => ({ hostPath, guestPath: '', mode: 'rw' as const }));
  const start = () => driver.start(mounts, { routerOrigin: '' });
  onTestFinished(() => driver.stop());
  await driver.prepare(DEFAULT_SANDBOX_LIMITS, () => {});
  await start();
  return {
    driver,
    log,
    dataDir,
    start,
    async run(command: readonly string[]): Promise<string> {
      const { code, stdout, stderr } = await driver.exec({ command });
      if (code !== 0) throw new Error(`${command[0]} ended with ${code}: ${stderr}`);
      return stdout;
    },
  };
}

/** All that the server says by itself; nothing when it isn't there. */
async function textAt(url: string): Promise<string> {
  const { hostname, port } = new URL(url);
  const socket = connect(Number(port), hostname);
  return text(socket).catch(() => '');
}
