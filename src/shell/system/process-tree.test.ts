import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test } from 'vitest';
import { endProcessTree } from './process-tree.ts';

test('nothing is left of a tree that is deaf to requests, whose parts went their own way', async () => {
  const seconds = `60.${process.pid}`;
  const script = `
    trap '' TERM
    setsid sh -c 'sleep ${seconds}; true' &
    (sleep ${seconds} &)
    echo ready
    sleep ${seconds}`;
  const tree = spawn('sh', ['-c', script], { detached: true, stdio: ['ignore', 'pipe', 'ignore'] });
  await once(tree.stdout, 'data');
  await expect.poll(() => sleepers(seconds)).toBe(3);

  await endProcessTree(Number(tree.pid));
  expect(sleepers(seconds)).toBe(0);
});

test('what a part of the tree starts in its last moment ends too', async () => {
  const seconds = `62.${process.pid}`;
  const part = `trap "sleep ${seconds} & exit" TERM; echo ready; while :; do sleep 0.05; done`;
  const tree = spawn('sh', ['-c', `setsid sh -c '${part}' & wait`], {
    detached: true,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  await once(tree.stdout, 'data');

  await endProcessTree(Number(tree.pid));
  expect(sleepers(seconds)).toBe(0);
});

test('a tree that obeys is only asked', async () => {
  const seconds = `61.${process.pid}`;
  const child = spawn('sh', ['-c', `sleep ${seconds}; true`]);
  await expect.poll(() => sleepers(seconds)).toBe(1);
  const ended = once(child, 'exit');
  await endProcessTree(Number(child.pid));
  expect(await ended).toEqual([null, 'SIGTERM']);
});

test.each([0, -1, 1, Number.NaN])('%d, which would mean many processes, is refused', async pid => {
  await expect(endProcessTree(pid)).rejects.toThrow('no process');
});

function sleepers(seconds: string): number {
  const lines = execFileSync('ps', ['-A', '-o', 'args='], { encoding: 'utf8' }).split('\n');
  return lines.filter(line => line === `sleep ${seconds}`).length;
}
