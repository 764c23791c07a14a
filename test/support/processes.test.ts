import { spawn, spawnSync } from 'node:child_process';
import { expect, onTestFinished, test } from 'vitest';
import { killMarked, ProcessMark, processesWith, stillRunning } from './processes.ts';

const SANDBOX = 'bwrap --unshare-all --new-session --clearenv --ro-bind / / --proc /proc';
const hasSandbox = spawnSync('sh', ['-c', `${SANDBOX} true`]).status === 0;

test.for([
  ['has left its parent, its session and its environment', 'env -i setsid --fork'],
  ['runs in a sandbox', SANDBOX],
])('a process that %s is found by its mark, and by no other', async ([, way], { skip }) => {
  skip(way === SANDBOX && !hasSandbox, 'no sandbox can be made here');
  const mark = new ProcessMark('application');
  onTestFinished(() => killMarked(mark));
  spawn(...mark.on('sh', ['-c', `${way} sleep 60 &`]), { stdio: 'ignore' });
  const commands = () => processesWith(mark).map(({ command }) => command);
  await expect.poll(commands).toContain('sleep 60');
  expect(processesWith(new ProcessMark('application'))).toEqual([]);
  killMarked(mark);
  expect(await stillRunning(mark, 10_000)).toEqual([]);
});
