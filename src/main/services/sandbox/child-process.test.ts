import { spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { text } from 'node:stream/consumers';
import { setTimeout as pause, setImmediate } from 'node:timers/promises';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { PATIENCE_MS } from '../../../../test/support/patience.ts';
import { killAll, processesWith, stillRunning } from '../../../../test/support/processes.ts';
import { decodeWslOutput, execCollect, launch, wrapChild } from './child-process.ts';

const MEBIBYTE = 1024 ** 2;

afterEach(() => void vi.useRealTimers());

/** How many programs with the mark sleep by now, and how many there are. */
const sleepersOf = (mark: string) => {
  const all = processesWith(mark);
  return [all.filter(({ command }) => command === 'sleep 60').length, all.length];
};

test('a program that never stops talking fills no memory', async () => {
  const script = `head -c ${20 * MEBIBYTE} /dev/zero; echo trouble >&2; exit 3`;
  const { stdout, ...result } = await execCollect(['sh', '-c', script]);
  expect(stdout.length).toBe(16 * MEBIBYTE);
  expect(result).toEqual({ code: 3, stderr: 'trouble\n', timedOut: false, truncated: true });
});

test.each([
  ['no program', [], 'empty command'],
  ['a missing program', ['no-such-program'], 'ENOENT'],
  ['an argument that no program can get', ['echo', 'a\0b'], 'null bytes'],
])('%s is told in the result', async (_, command, complaint) => {
  const { code, stderr } = await execCollect(command);
  expect(code).toBeNull();
  expect(stderr).toContain(complaint);
});

test('a program over its time is ended with all that it has started, deaf or not', async () => {
  const mark = `RUN=${randomUUID()}`;
  const script = `trap '' TERM; (sleep 60 &); setsid sleep 60 & echo started; sleep 60; sleep 60`;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const result = execCollect(['env', mark, 'sh', '-c', script], { timeoutMs: 300 });
  await expect.poll(() => sleepersOf(mark)).toEqual([3, 4]);
  vi.advanceTimersByTime(300);
  expect(await result).toEqual({ code: null, stdout: 'started\n', stderr: '', timedOut: true });
  expect(processesWith(mark)).toEqual([]);
});

test('background work that holds the output open does not hold back the result', async () => {
  const mark = `RUN=${randomUUID()}`;
  onTestFinished(() => killAll(processesWith(mark)));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const result = execCollect(['env', mark, 'sh', '-c', 'sleep 60 & echo done'], {
    timeoutMs: 300,
  });
  await expect.poll(() => sleepersOf(mark)).toEqual([1, 1]);
  // The runtime hears of the shell's end only in its next round.
  for (let round = 0; round < 3; round += 1) await setImmediate();
  vi.advanceTimersByTime(300);
  expect(await result).toMatchObject({
    code: 0,
    stdout: 'done\n',
    timedOut: true,
    truncated: true,
  });
  expect(processesWith(mark)).toHaveLength(1);
});

test('two who end a program at once ask it once, and nothing is left of it', async () => {
  const mark = `RUN=${randomUUID()}`;
  const script = `
    trap 'echo asked; sleep 0.3; exit 7' TERM
    setsid sh -c 'sleep 60; true' &
    echo started
    while :; do sleep 0.05; done`;
  const child = await launch(['env', mark, 'sh', '-c', script]);
  const output = text(child.stdout);
  await expect.poll(() => processesWith(mark).length).toBeGreaterThan(2);
  // However slow the computer is, the program has its time to end.
  vi.useFakeTimers({ toFake: ['Date'] });
  await Promise.all([child.kill(), child.kill()]);
  expect(processesWith(mark)).toEqual([]);
  expect(await child.exited).toBe(7);
  expect(await output).toBe('started\nasked\n');
});

test('what a program leaves running at its own end goes too', async () => {
  const mark = `RUN=${randomUUID()}`;
  // Otherwise what is left ends by itself after a while.
  vi.useFakeTimers({ toFake: ['Date'] });
  const child = await launch(['env', mark, 'sh', '-c', 'sleep 60 & exit 0']);
  expect(await child.exited).toBe(0);
  // While a process takes up another program, the system shows no environment for it.
  while (processesWith(mark).length !== 1) await pause(20);
  await child.kill();
  expect(processesWith(mark)).toEqual([]);
  vi.useRealTimers();

  await launch(['env', mark, 'sh', '-c', 'sleep 60 & exit 0']);
  expect(await stillRunning(mark, PATIENCE_MS)).toEqual([]);
});

test('what runs ends with us also when we are killed; what was opened for the user stays', async () => {
  const mark = randomUUID();
  // As the engine does it: each command gets a session, and may leave programs behind on its own.
  const work = `setsid sh -c '(setsid env OPENED=${mark} sleep 60 &); sleep 60; true' & sleep 60`;
  const program = `
    import { execCollect, launch } from ${JSON.stringify(import.meta.resolve('./child-process.ts'))};
    execCollect(['env', 'RUN=${mark}', 'sleep', '60']);
    await launch(['env', 'RUN=${mark}', 'sh', '-c', ${JSON.stringify(work)}]);
  `;
  const owner = spawn(process.execPath, ['--input-type=module', '-e', program], {
    stdio: 'inherit',
  });
  const opened = () => processesWith(`OPENED=${mark}`);
  const sleeping = () =>
    processesWith(`RUN=${mark}`).filter(({ command }) => command === 'sleep 60');
  try {
    // Until each has become what it is to be, the one opened for the user can't be told from the work.
    await expect.poll(() => [sleeping().length, opened().length]).toEqual([4, 1]);
    owner.kill('SIGKILL');
    await expect.poll(() => processesWith(`RUN=${mark}`)).toEqual(opened());
    expect(opened()).toHaveLength(1);
  } finally {
    killAll(processesWith(`RUN=${mark}`));
  }
});

test('the handle of a child that never started, or is long gone, has nothing to end', async () => {
  const missing = wrapChild(spawn('no-such-program'));
  expect(await missing.exited).toBeNull();
  await missing.kill();

  const ended = spawn('sh', ['-c', 'exit 4'], { stdio: 'ignore' });
  await once(ended, 'exit');
  const handle = wrapChild(ended);
  expect(await handle.exited).toBe(4);
  expect(await text(handle.stdout)).toBe('');
  await handle.kill();
});

test.each([
  ['wide letters without a mark', Buffer.from([0x41, 0, 0x42, 0]), 'AB'],
  ['wide letters behind their mark', Buffer.from('\uFEFFОшибка 5', 'utf16le'), 'Ошибка 5'],
  ['wide letters that were read as bytes', Buffer.from('Да', 'utf16le').toString('latin1'), 'Да'],
  ['plain text', Buffer.from('Ошибка'), 'Ошибка'],
  ['a text with leftovers', 'Ошибка\0', 'Ошибка'],
])('wsl.exe may write %s', (_, output, expected) => {
  expect(decodeWslOutput(output)).toBe(expected);
});
