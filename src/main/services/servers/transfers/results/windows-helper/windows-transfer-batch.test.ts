/** Of what the helper asks of Windows, nothing can run here: how it is spoken to does. */
import { execFile, spawn } from 'node:child_process';
import { copyFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../../../../test/support/temporary-folder.ts';
import type { TransferMutation } from '../file-replacer.ts';
import { HELPER_SOURCE, type SpawnTransfer } from './transfer-helper.ts';
import { WindowsTransferBatch } from './windows-transfer-batch.ts';

const MUTATION: TransferMutation = {
  ...{ operation: 'apply', root: 'C:\\Папка "a"', rootDev: '1', rootIno: '2', relative: 'a/b.txt' },
  ...{ expected: null, desired: null, expectedExecutable: null, desiredExecutable: null },
  ...{
    blob: null,
    backup: '0',
    witness: '.tarn-old-ap_0-0',
    executable: false,
    interrupted: false,
  },
};
const REFUSED = 'windows-transfer-conflict-or-recovery-required';
const UNKNOWN = 'windows-transfer-outcome-unknown';

test.each([
  ['does it', ['READY', 'DONE'], null],
  ['refuses the folder', ['REFUSED'], REFUSED],
  ['refuses the change', ['READY', 'REFUSED'], REFUSED],
  ['is done before it was allowed to', ['DONE'], REFUSED],
  ['ends before', ['exit'], `${REFUSED}:out of memory`],
  ['ends after', ['READY', 'exit'], UNKNOWN],
  ['says two things at once', ['READY', 'DONE\nTARN_TRANSFER_DONE'], UNKNOWN],
  ['says too much', ['READY', 'x'.repeat(5000)], UNKNOWN],
  ['says nothing', ['nothing'], REFUSED],
])('a helper that %s', async (_, answers, failure) => {
  const stepMs = answers.includes('nothing') ? 200 : undefined;
  const { batch, starts } = batchWith(madeUp(answers), stepMs);
  const change = () => batch.mutate(MUTATION, { stillGranted() {} });
  for (const _round of [1, 2]) {
    if (failure === null) await change();
    else await expect(change()).rejects.toThrow(failure);
  }
  const isKept = failure === null || answers.includes('REFUSED');
  expect(starts()).toBe(isKept ? 1 : 2);
});

test('nothing is changed in a folder that the user has withdrawn meanwhile', async () => {
  const { batch } = batchWith(madeUp(['READY', 'DONE']));
  const stillGranted = () => {
    throw new Error('withdrawn');
  };
  await expect(batch.mutate(MUTATION, { stillGranted })).rejects.toThrow(REFUSED);
  const missing = batchWith(() => spawn('/no/such/program')).batch;
  const change = missing.mutate(MUTATION, { stillGranted() {} });
  await expect(change).rejects.toThrow('windows-transfer-helper-unavailable');
});

test('the compiler of Windows can build the helper, which reads what it is asked', async () => {
  const folder = temporaryFolder();
  await copyFile(HELPER_SOURCE, join(folder, 'helper.cs'));
  const main = `class Start {
    static void Main() {
      TarnNtTransfer.Serve(System.Console.OpenStandardInput(), System.Console.OpenStandardOutput());
    }
  }`;
  await writeFile(join(folder, 'start.cs'), main);
  const options = ['-langversion:5', '-warnaserror', '-out:helper.exe', 'helper.cs', 'start.cs'];
  await promisify(execFile)('mcs', options, { cwd: folder });
  const { batch, starts } = batchWith(() => spawn('mono', ['helper.exe'], { cwd: folder }));
  for (const _round of [1, 2]) {
    const change = batch.mutate(MUTATION, { stillGranted() {} });
    await expect(change).rejects.toThrow(`${REFUSED}:`);
  }
  expect(starts()).toBe(1);
});

function batchWith(start: SpawnTransfer, stepMs?: number) {
  let starts = 0;
  const spawnCounted = () => {
    starts += 1;
    return start();
  };
  const batch = new WindowsTransferBatch(spawnCounted, stepMs);
  onTestFinished(() => batch[Symbol.dispose]());
  return { batch, starts: () => starts };
}

/** Answers each line that it hears with the next of these, and begins again after the last. */
function madeUp(answers: readonly string[]): SpawnTransfer {
  const script = `
    const answers = ${JSON.stringify(answers)};
    let next = 0;
    require('node:readline').createInterface(process.stdin).on('line', line => {
      if (next === 0 && JSON.parse(line).root !== ${JSON.stringify(MUTATION.root)}) process.exit(1);
      if (next > 0 && line !== 'continue') process.exit(1);
      const answer = answers[next];
      next = (next + 1) % answers.length;
      if (answer === 'exit') return process.stderr.write('out of memory', () => process.exit());
      if (answer === 'nothing') return;
      process.stdout.write('TARN_TRANSFER_' + answer + (answer.startsWith('x') ? '' : '\\r\\n'));
    });`;
  return () => spawn(process.execPath, ['-e', script]);
}
