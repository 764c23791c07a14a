import { execFile } from 'node:child_process';
import { mkdirSync, realpathSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { ripgrepPath } from '../../src/main/services/opencode/search-program.ts';
import { searchInFiles } from '../../src/main/services/text-search/search-in-files.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const FOLDERS = 200;
const FILES_EACH = 100;
const SEARCHES = 15;
const TEXT = 'const total = prices.reduce((sum, price) => sum + price, 0);\n'.repeat(40);

export const searchFiles: Benchmark = {
  name: 'search for a word in 20,000 files',
  reference: 'ripgrep alone',
  async measure() {
    using folder = disposableFolder();
    const root = realpathSync(folder.path);
    for (let number = 0; number < FOLDERS * FILES_EACH; number += 1) {
      const place = join(root, String(number % FOLDERS));
      mkdirSync(place, { recursive: true });
      writeFileSync(join(place, `${number}.ts`), number % 100 === 0 ? `${TEXT}// needle\n` : TEXT);
    }
    const query = { text: 'needle', caseSensitive: false, regexp: false, wholeWord: false };
    const wanted = { ...query, include: '', exclude: '' };
    const args = ['--json', '--hidden', '--ignore-case', '--fixed-strings', 'needle', root];
    const samples: Sample[] = [];
    for (let run = 0; run < SEARCHES; run += 1) {
      const ours = await timeOf(() => searchInFiles(root, wanted, [root]));
      const reference = await timeOf(() => promisify(execFile)(ripgrepPath() ?? 'rg', args));
      samples.push({ ours, reference });
    }
    return samples;
  },
};
