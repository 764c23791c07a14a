import { execFile } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { findFiles } from '../../src/main/services/files/workspace-files.ts';
import { ripgrepPath } from '../../src/main/services/opencode/search-program.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, timeOf } from './benchmark.ts';

const FOLDERS = 200;
const FILES_EACH = 100;
const SEARCHES = 25;

/** What the composer offers after an at sign. */
export const findMentionedFile: Benchmark = {
  name: 'find a file by its name among 20,000',
  reference: 'a list of them all by "rg --files"',
  async measure() {
    using folder = disposableFolder();
    fill(folder.path);
    const ripgrep = ripgrepPath();
    if (ripgrep === null) throw new Error('there is no ripgrep for this system');
    const samples = [];
    for (let run = 0; run < SEARCHES; run += 1) {
      const ours = await timeOf(() => findFiles(folder.path, 'report-77'));
      const reference = await timeOf(() =>
        promisify(execFile)(ripgrep, ['--files', folder.path], { maxBuffer: 2 ** 24 }),
      );
      samples.push({ ours, reference });
    }
    return samples;
  },
};

function fill(root: string): void {
  for (let number = 0; number < FOLDERS; number += 1) {
    const folder = join(root, `year-${number % 10}`, `month-${number}`);
    mkdirSync(folder, { recursive: true });
    for (let file = 0; file < FILES_EACH; file += 1) {
      writeFileSync(join(folder, `report-${file}.txt`), '');
    }
  }
}
