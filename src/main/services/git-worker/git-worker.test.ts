import { expect, onTestFinished, test } from 'vitest';
import { testTable } from './fixtures/test-table.ts';
import { closeGitWorker, GitWorker, gitOperations } from './git-worker.ts';

function startWorker() {
  const program = new URL('./fixtures/test-program.ts', import.meta.url);
  const worker = new GitWorker({ program, table: testTable });
  onTestFinished(() => worker.close());
  return worker;
}

test('an operation answers from its thread, and fails there as it would here', async () => {
  const { operations } = startWorker();
  expect(await Promise.all([operations.add(1, 2), operations.add(3, 4)])).toEqual([3, 7]);
  await expect(operations.open('notes.txt')).rejects.toMatchObject({
    name: 'RangeError',
    message: 'no notes.txt',
    code: 'ENOENT',
  });
  await expect(operations.unfit()).rejects.toThrow('git-worker-invalid-response');
  const uncopyable = (() => {}) as unknown as number;
  await expect(operations.add(1, uncopyable)).rejects.toThrow('could not be cloned');
  expect(await operations.add(5, 6)).toBe(11);
});

test('a deadline ends all that its lane is doing, and nothing else', async () => {
  const worker = startWorker();
  const runaway = [worker.within(300).spin(3_600_000), worker.operations.spin(1)];
  const refused = runaway.map(call => expect(call).rejects.toThrow('search-replace-timeout'));
  expect(await worker.operations.add(1, 1)).toBe(2);
  await Promise.all(refused);
  expect(await worker.operations.spin(1)).toBe(1);
});

test('a thread that dies fails its own calls, and the next call starts another', async () => {
  const { operations } = startWorker();
  const calls = [operations.wait(), operations.exit(1)];
  await Promise.all(calls.map(call => expect(call).rejects.toThrow('git-worker-exited-1')));
  await expect(operations.exit(0)).rejects.toThrow('git-worker-exited-0');
});

test('a closed worker stays closed, and the application can start another', async () => {
  const worker = startWorker();
  const pending = expect(worker.operations.wait()).rejects.toThrow('git-worker-closed');
  await worker.close();
  await pending;
  await expect(worker.operations.add(1, 1)).rejects.toThrow('git-worker-closed');

  const first = gitOperations();
  expect(gitOperations()).toBe(first);
  await closeGitWorker();
  expect(gitOperations()).not.toBe(first);
  await closeGitWorker();
});
