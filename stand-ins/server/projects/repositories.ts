/** What a server does with git in its projects. */
import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { appendFile, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { tolerateMissing } from '../../../src/shared/node/file-errors.ts';
import { Refusal } from '../answer.ts';
import { INPUTS } from './project-places.ts';

const DIFF_TEXT_MAX = 64 * 1024;
const SERVER = ['-c', 'user.name=Server', '-c', 'user.email=server@tarn-verdal.test'];

interface GitAnswer {
  readonly ok: boolean;
  readonly text: string;
  readonly errors: string;
}

function git(cwd: string, ...args: readonly string[]): Promise<GitAnswer> {
  const env = { PATH: process.env.PATH, LC_ALL: 'C', GIT_CONFIG_NOSYSTEM: '1', HOME: cwd };
  const { promise, resolve } = Promise.withResolvers<GitAnswer>();
  execFile(
    'git',
    [...SERVER, '--literal-pathspecs', ...args],
    { cwd, env, maxBuffer: 64 * 1024 ** 2 },
    (error, text, errors) => resolve({ ok: !error, text, errors }),
  );
  return promise;
}

async function expectGit(refusal: string, cwd: string, ...args: readonly string[]) {
  const { ok, text } = await git(cwd, ...args);
  if (!ok) throw new Refusal(409, refusal);
  return text;
}

export async function makeRepository(folder: string): Promise<void> {
  await expectGit('project-git-failed', folder, 'init', '--quiet', '--initial-branch=main');
  await appendFile(join(folder, '.git/info/exclude'), `/${INPUTS}/\n`);
  await expectGit('project-git-failed', folder, 'add', '--all');
  const first = ['commit', '--quiet', '--allow-empty', '--message=Copied to the server'];
  await expectGit('project-git-failed', folder, ...first);
}

export function isRepository(folder: string): boolean {
  return existsSync(join(folder, '.git'));
}

export async function statusOf(folder: string) {
  const [status, lines, branch] = await Promise.all([
    git(folder, 'status', '--porcelain', '-z', '--no-renames', '--untracked-files=all'),
    git(folder, 'diff', '--numstat', '-z', '--no-renames', 'HEAD'),
    currentBranch(folder),
  ]);
  const counts = new Map(
    lines.text.split('\0').map(line => {
      const [added, deleted, path = ''] = line.split('\t');
      return [path, { added, deleted }] as const;
    }),
  );
  const changes = status.text.split('\0').flatMap(line => {
    if (line === '') return [];
    const path = line.slice(3);
    const { added = '0', deleted = '0' } = counts.get(path) ?? {};
    return {
      path,
      status: kindOf(line.slice(0, 2)),
      additions: Number(added) || 0,
      deletions: Number(deleted) || 0,
      binary: added === '-',
    };
  });
  return { branch, changes: changes.slice(0, 1000), truncated: changes.length > 1000 };
}

function kindOf(letters: string): 'untracked' | 'deleted' | 'added' | 'modified' {
  if (letters === '??') return 'untracked';
  if (letters.includes('D')) return 'deleted';
  return letters.includes('A') ? 'added' : 'modified';
}

async function currentBranch(folder: string): Promise<string | null> {
  const { ok, text } = await git(folder, 'symbolic-ref', '--quiet', '--short', 'HEAD');
  return ok ? text.trim() : null;
}

export async function branchesOf(folder: string) {
  const [names, head, current] = await Promise.all([
    git(folder, 'for-each-ref', '--format=%(refname:short)', 'refs/heads/'),
    git(folder, 'rev-parse', '--short', 'HEAD'),
    currentBranch(folder),
  ]);
  const branches = names.text.split('\n').filter(Boolean);
  return { current, head: head.ok ? head.text.trim() : null, branches };
}

export async function diffOf(folder: string, path: string) {
  const { changes } = await statusOf(folder);
  const status = changes.find(change => change.path === path)?.status ?? 'modified';
  const recorded = await git(folder, 'show', `HEAD:${path}`);
  const before = recorded.ok ? recorded.text : null;
  const after = await readFile(join(folder, path), 'utf8').catch(tolerateMissing);
  const binary = [before, after].some(
    text => text !== null && (text.includes('\0') || Buffer.byteLength(text) > DIFF_TEXT_MAX),
  );
  return { path, status, binary, before: binary ? null : before, after: binary ? null : after };
}

export async function commit(folder: string, paths: readonly string[], message: string) {
  await expectGit('project-git-commit-failed', folder, 'add', '--all', '--', ...paths);
  const args = ['commit', '--quiet', `--message=${message}`, '--', ...paths];
  await expectGit('project-git-commit-failed', folder, ...args);
  return { oid: (await git(folder, 'rev-parse', 'HEAD')).text.trim() };
}

export async function push(folder: string) {
  const branch = await currentBranch(folder);
  if (branch === null) throw new Refusal(409, 'project-push-detached-head');
  const [remote] = (await git(folder, 'remote')).text.split('\n');
  if (!remote) throw new Refusal(409, 'project-push-no-remote');
  const told = await expectGit(
    'project-push-failed',
    folder,
    'push',
    '--porcelain',
    remote,
    branch,
  );
  return { branch, remote, upToDate: /^=/m.test(told) };
}

export async function switchTo(folder: string, branch: string) {
  const { branches } = await branchesOf(folder);
  if (!branches.includes(branch)) throw new Refusal(404, 'project-git-branch-not-found');
  await expectGit('project-git-checkout-conflict', folder, 'checkout', '--quiet', branch, '--');
  return { branch };
}

export async function addBranch(folder: string, branch: string, base: string | null) {
  const { branches } = await branchesOf(folder);
  if (branches.includes(branch)) throw new Refusal(409, 'project-git-branch-exists');
  const args = ['checkout', '--quiet', '-b', branch, ...(base === null ? [] : [base])];
  await expectGit('project-git-checkout-conflict', folder, ...args, '--');
  return { branch };
}
