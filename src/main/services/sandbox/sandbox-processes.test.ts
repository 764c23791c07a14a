import { expect, test, vi } from 'vitest';
import { launch } from './child-process.ts';
import type { ChildHandle } from './sandbox-driver.ts';
import { SandboxProcesses } from './sandbox-processes.ts';

const SLEEP = ['sleep', '60'];

test('a stop also ends what is just being started, and lets nothing new in until the next start', async () => {
  const processes = new SandboxProcesses();
  const steps: string[] = [];
  const starting = processes.launch(async () =>
    processes.track(await launch(SLEEP), () => void steps.push('child')),
  );
  await processes.stop(() => void steps.push('sandbox'));
  expect(steps).toEqual(['child', 'sandbox']);
  expect(await (await starting).exited).toBeNull();

  await expect(processes.launch(() => launch(SLEEP))).rejects.toThrow('sandbox-stopping');
  processes.start();
  expect(await processes.launch(() => 'started')).toBe('started');
});

test('a sandbox is not released over processes that will not end; the next stop tries again', async () => {
  const processes = new SandboxProcesses();
  let isStuck = true;
  const stuck = (child: ChildHandle): ChildHandle => ({
    ...child,
    kill: async () => {
      if (isStuck) throw new Error('process-stop-timeout');
      await child.kill();
    },
  });
  const children = [await launch(SLEEP), await launch(SLEEP)];
  for (const child of children) processes.track(stuck(child));
  const release = vi.fn();
  await expect(processes.stop(release)).rejects.toMatchObject({
    message: 'process-stop-timeout',
    errors: [expect.any(Error), expect.any(Error)],
  });
  expect(release).not.toHaveBeenCalled();

  isStuck = false;
  await processes.stop(release);
  expect(release).toHaveBeenCalledTimes(1);
  expect(await Promise.all(children.map(child => child.exited))).toEqual([null, null]);
});

test('what a child needed is released once, also when it ends by itself', async () => {
  const processes = new SandboxProcesses();
  const release = vi.fn();
  const child = processes.track(await launch(['true']), release);
  await child.exited;
  await child.kill();
  await processes.stop(() => {});
  expect(release).toHaveBeenCalledTimes(1);
});
