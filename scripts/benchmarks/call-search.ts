import { execFile } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { CallLibrary } from '../../src/main/services/calls/library/call-library.ts';
import { ripgrepPath } from '../../src/main/services/opencode/search-program.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { callRecord, transcript } from '../../test/support/records/calls.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const CALLS = 200;
/** Those of an hour. */
const PHRASES = 600;
const PHRASE_WORDS = 15;
const SEARCHES = 15;
const VOCABULARY = Array.from({ length: 20_000 }, () =>
  Array.from({ length: 3 + Math.random() * 9 }, () =>
    String.fromCodePoint(0x430 + Math.floor(Math.random() * 32)),
  ).join(''),
);

/** Meant to take at most 3 times the reference. */
export const searchCalls: Benchmark = {
  name: `search for a word in ${CALLS} calls of an hour, not the first one`,
  reference: 'ripgrep over their texts',
  async measure() {
    using folder = disposableFolder();
    const calls = Array.from({ length: CALLS }, (_, number) => {
      const phrases = Array.from({ length: PHRASES }, phrase);
      if (number % 10 === 0) phrases.push('мы обо всём договорились');
      writeFileSync(join(folder.path, `${number}.txt`), phrases.join('\n'));
      const segments = transcript(...phrases.map(text => `me: ${text}`));
      return callRecord({ status: 'ready', segments });
    });
    const library = new CallLibrary({
      records: () => calls,
      call: id => callRecord({ id }),
      language: () => 'ru',
      log: console.log,
    });
    const args = ['--ignore-case', '--fixed-strings', 'договор', folder.path];
    const samples: Sample[] = [];
    await library.search('договор', {});
    for (let run = 0; run < SEARCHES; run += 1) {
      const ours = await timeOf(() => library.search('договор', {}));
      const reference = await timeOf(() => promisify(execFile)(ripgrepPath() ?? 'rg', args));
      samples.push({ ours, reference });
    }
    return samples;
  },
};

/** People say some words much more often than others. */
function phrase(): string {
  const words = Array.from({ length: PHRASE_WORDS }, () => {
    return VOCABULARY[Math.floor(Math.random() ** 2 * VOCABULARY.length)];
  });
  return words.join(' ');
}
