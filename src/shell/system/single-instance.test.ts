import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { afterEach, expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { holdFolder } from './single-instance.ts';

const PROGRAM = `
  import { holdFolder } from ${JSON.stringify(import.meta.resolve('./single-instance.ts'))};
  const held = await holdFolder(process.argv[1], () => console.log('called'));
  console.log(held ? 'held' : 'refused');
  if (held) setInterval(() => {}, 1000);
`;

const started: ChildProcess[] = [];

afterEach(async () => {
  for (const child of started.splice(0)) await kill(child);
});

test('of many processes that start at once one holds the folder, also after its holder was killed', async () => {
  const folder = temporaryFolder();
  for (let round = 0; round < 2; round++) {
    const starts = Array.from({ length: 10 }, () => start(folder));
    const answers = await Promise.all(starts.map(({ nextLine }) => nextLine()));
    const holders = starts.filter((_, index) => answers[index] !== 'refused');
    expect(holders).toHaveLength(1);
    for (const { child } of holders) await kill(child);
  }
});

test.each([
  ['an ordinary folder', 'data'],
  ['a folder too deep for the path of a socket', join('d'.repeat(100), 'данные'.repeat(10))],
])(
  'in %s the holder hears of a second start, and the next one follows its release',
  async (_, name) => {
    const folder = join(temporaryFolder(), name);
    const workingFolder = process.cwd();
    const called = Promise.withResolvers<void>();
    const held = await holdFolder(folder, called.resolve);
    expect((await stat(join(folder, 'instance.sock'))).mode & 0o777).toBe(0o600);

    expect(await start(folder).nextLine()).toBe('refused');
    await called.promise;

    await held?.release();
    expect(await start(folder).nextLine()).toBe('held');
    expect(process.cwd()).toBe(workingFolder);
  },
);

function start(folder: string) {
  const child = spawn(process.execPath, ['--input-type=module', '-e', PROGRAM, folder], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  started.push(child);
  const lines = createInterface({ input: child.stdout })[Symbol.asyncIterator]();
  return { child, nextLine: async () => (await lines.next()).value };
}

async function kill(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  child.kill('SIGKILL');
  await once(child, 'exit');
}
