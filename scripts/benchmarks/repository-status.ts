import { execFile, execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { closeGitWorker, gitOperations } from '../../src/main/services/git-worker/git-worker.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const FOLDERS = 200;
const FILES_EACH = 100;
const CHANGED = 10;
const RUNS = 15;

/** With the lines of every change counted, which plain git doesn't do. */
export const repositoryStatus: Benchmark = {
  name: 'changes of a repository with 20,000 files',
  reference: 'git status',
  async measure() {
    using folder = disposableFolder();
    fill(folder.path);
    const { operations } = gitOperations();
    // The first call starts the thread.
    await operations.changes(folder.path);
    const samples: Sample[] = [];
    for (let run = 0; run < RUNS; run += 1) {
      const reference = await timeOf(() =>
        promisify(execFile)('git', ['status', '--porcelain'], { cwd: folder.path }),
      );
      samples.push({ ours: await timeOf(() => operations.changes(folder.path)), reference });
    }
    await closeGitWorker();
    return samples;
  },
};

function fill(root: string): void {
  const git = (...args: readonly string[]) => execFileSync('git', args, { cwd: root });
  for (let folder = 0; folder < FOLDERS; folder += 1) {
    mkdirSync(join(root, `${folder}`));
    for (let file = 0; file < FILES_EACH; file += 1) {
      writeFileSync(join(root, `${folder}/${file}.txt`), `${folder} ${file}\n`.repeat(20));
    }
  }
  git('init', '--quiet');
  git('add', '--all');
  const identity = ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.test'];
  git(...identity, 'commit', '--quiet', '--message=All');
  for (let folder = 0; folder < CHANGED; folder += 1) {
    writeFileSync(join(root, `${folder}/1.txt`), 'changed\n');
  }
}
