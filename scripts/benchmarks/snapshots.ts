import { execFileSync } from 'node:child_process';
import { appendFileSync, cpSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { closeGitWorker } from '../../src/main/services/git-worker/git-worker.ts';
import { Snapshots } from '../../src/main/services/snapshots/snapshots.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const FOLDERS = 400;
const FILES_EACH = 50;
const CHANGED = 10;
const RUNS = 15;

/** What every request but the first waits for. */
export const nextSnapshot: Benchmark = {
  name: 'next snapshot of 20,000 files, 10 of them changed',
  reference: 'git add -A and git commit',
  async measure() {
    using place = disposableFolder();
    const [folder, repository] = ['folder', 'repository'].map(name => join(place.path, name));
    if (!folder || !repository) return [];
    fill(folder);
    cpSync(folder, repository, { recursive: true });
    const git = (...args: string[]) => {
      const who = ['-c', 'user.name=Bench', '-c', 'user.email=bench@localhost'];
      execFileSync('git', [...who, ...args], { cwd: repository, stdio: 'ignore' });
    };
    const commit = async () => {
      git('add', '-A');
      git('commit', '-m', 'snapshot');
    };
    git('init');
    await commit();
    const root = join(place.path, 'snapshots');
    const snapshots = new Snapshots({ root, ownFolders: [], log: console.error });
    await snapshots.take('chat', [folder]);
    // Files that have just been written are read again.
    await new Promise(resolve => setTimeout(resolve, 4000));
    await snapshots.take('chat', [folder]);
    const samples: Sample[] = [];
    for (let run = 0; run < RUNS; run += 1) {
      for (const changed of [folder, repository]) change(changed, run);
      const ours = await timeOf(() => snapshots.take('chat', [folder]));
      samples.push({ ours, reference: await timeOf(commit) });
    }
    await closeGitWorker();
    return samples;
  },
};

function fill(folder: string): void {
  for (let number = 0; number < FOLDERS; number += 1) {
    const place = join(folder, `part-${number % 20}`, `${number}`);
    mkdirSync(place, { recursive: true });
    for (let file = 0; file < FILES_EACH; file += 1) {
      const lines = 1 + ((number * file) % 40);
      writeFileSync(join(place, `${file}.ts`), `export const value = ${number};\n`.repeat(lines));
    }
  }
}

function change(folder: string, run: number): void {
  for (let number = 0; number < CHANGED; number += 1) {
    appendFileSync(join(folder, 'part-1', '1', `${number}.ts`), `// ${run}\n`);
  }
}
