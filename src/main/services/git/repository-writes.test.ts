import {
  existsSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
} from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import {
  repositoryAt,
  testRepository,
  withoutUserSettings,
} from '../../../../test/support/test-repository.ts';
import { checkoutBranch, createBranch, repoBranches } from './branches.ts';
import { commitFiles } from './commit-files.ts';

beforeEach(() => withoutUserSettings());

test('commits the chosen files, and leaves what else is staged as it is', async () => {
  const { root, git, write } = testRepository({ kept: '1\n', gone: '1\n', 'was-file': '1\n' });
  write({ chosen: '1\n', staged: '1\n', 'dir/new': '1\n' });
  git('add', 'chosen', 'staged');
  rmSync(join(root, 'gone'));
  rmSync(join(root, 'was-file'));
  write({ 'was-file/inside': '1\n' });
  symlinkSync('kept', join(root, 'link'));

  const chosen = ['chosen', 'gone', 'dir/new', 'link', 'was-file', 'was-file/inside'];
  const { oid, summary } = await commitFiles(root, 'Choose\n\nsome', chosen);

  expect(summary).toBe(`6 → ${oid.slice(0, 7)}`);
  expect(git('log', '-1', '--format=%H %B').trim()).toBe(`${oid} Choose\n\nsome`);
  expect(git('ls-tree', '-r', '--format=%(objectmode) %(path)', 'HEAD').split('\n')).toStrictEqual([
    '100644 chosen',
    '100644 dir/new',
    '100644 kept',
    '120000 link',
    '100644 was-file/inside',
  ]);
  expect(git('status', '--porcelain')).toBe('A  staged');
  expect(git('fsck', '--strict')).toBe('');
});

test('makes the first commit of a repository, and keeps the submodules of a later one', async () => {
  const { root, git, write } = testRepository();
  write({ a: '1\n', b: '1\n' });
  await commitFiles(root, 'First', ['a']);
  expect(git('ls-tree', '--name-only', 'HEAD')).toBe('a');

  mkdirSync(join(root, 'module'));
  const module = testRepository({ inner: '1\n' }, join(root, 'module'));
  git('-c', 'advice.addEmbeddedRepo=false', 'add', 'module');
  git('commit', '--quiet', '--message=Module');
  await commitFiles(root, 'Next', ['b', 'module']);
  expect(git('ls-tree', 'HEAD', 'module')).toContain(
    `160000 commit ${module.git('rev-parse', 'HEAD')}`,
  );
});

test.each<[name: string, failure: string, paths: string[], prepare: (root: string) => void]>([
  ['of no files', 'commit-no-files', [], () => {}],
  [
    'in the middle of a merge',
    'git-merge-unfinished',
    ['a'],
    root => {
      const { git, write } = repositoryAt(root);
      git('checkout', '--quiet', '-b', 'other');
      write({ a: 'theirs\n' });
      git('commit', '--quiet', '--all', '--message=Theirs');
      git('checkout', '--quiet', 'main');
      git('merge', '--no-ff', '--no-commit', 'other');
    },
  ],
  [
    'whose files the repository would pass through a program',
    'git-config-refused: filter.secret.clean',
    ['a'],
    root => repositoryAt(root).git('config', 'filter.secret.clean', 'encrypt'),
  ],
])('refuses a commit %s', async (_, failure, paths, prepare) => {
  const { root, git } = testRepository({ a: '1\n' });
  prepare(root);
  const before = git('rev-parse', 'HEAD');
  await expect(commitFiles(root, 'Message', paths)).rejects.toThrow(failure);
  expect(git('rev-parse', 'HEAD')).toBe(before);
});

test('switches branches and takes along what the switch does not touch', async () => {
  const { root, git, write } = testRepository({ a: '1\n', b: '1\n', '.gitignore': 'own\n' });
  expect(await createBranch(root, 'тема/one', null)).toMatchObject({
    current: 'тема/one',
    branches: ['main', 'тема/one'],
  });
  write({ a: '2\n' });
  git('commit', '--quiet', '--all', '--message=Two');
  write({ own: 'of the branch' });
  git('add', '--force', 'own');
  git('commit', '--quiet', '--message=Own');
  write({ b: 'mine\n' });

  await checkoutBranch(root, 'main');
  expect(readFileSync(join(root, 'b'), 'utf8')).toBe('mine\n');
  expect(existsSync(join(root, 'own'))).toBe(false);

  // Git itself would overwrite this one without a word.
  write({ own: 'a secret that git ignores' });
  await expect(checkoutBranch(root, 'тема/one')).rejects.toThrow('git-checkout-conflict');
  await expect(createBranch(root, 'new', 'тема/one')).rejects.toThrow('git-checkout-conflict');
  expect(readFileSync(join(root, 'own'), 'utf8')).toBe('a secret that git ignores');
  expect(await repoBranches(root)).toMatchObject({
    current: 'main',
    branches: ['main', 'тема/one'],
  });
  await expect(createBranch(root, 'main', null)).rejects.toThrow('git-branch-exists');
  await expect(createBranch(root, 'new', 'gone')).rejects.toThrow('git-branch-not-found');
  await expect(checkoutBranch(root, 'gone')).rejects.toThrow('git-branch-not-found');
});

test.each<[name: string, failure: string, prepare: (root: string) => void]>([
  [
    'in the middle of a merge',
    'git-merge-unfinished',
    root => repositoryAt(root).git('merge', '--quiet', '--no-ff', '--no-commit', 'other'),
  ],
  [
    'in the middle of a rebase',
    'git-merge-unfinished',
    root => repositoryAt(root).git('rebase', '--quiet', '--root', '--exec=false'),
  ],
  [
    'while another git is at work',
    'git-locked',
    root => repositoryAt(root).write({ '.git/index.lock': '' }),
  ],
])('switches no branch %s', async (_, failure, prepare) => {
  const { root, git, write } = testRepository({ a: '1\n' });
  git('branch', 'third');
  git('checkout', '--quiet', '-b', 'other');
  write({ a: '2\n' });
  git('commit', '--quiet', '--all', '--message=Two');
  git('checkout', '--quiet', 'main');
  try {
    prepare(root);
  } catch {
    // A rebase that stops is a failure to git.
  }
  const before = git('status');
  await expect(checkoutBranch(root, 'third')).rejects.toThrow(failure);
  await expect(createBranch(root, 'new', null)).rejects.toThrow(failure);
  expect(git('status')).toBe(before);
});

test('commits in a partial clone, and switches to no branch whose files it lacks', async () => {
  const source = testRepository({ a: '1\n', b: 'b\n' });
  source.git('checkout', '--quiet', '-b', 'other');
  source.write({ a: '2\n' });
  source.git('commit', '--quiet', '--all', '--message=Two');
  source.git('checkout', '--quiet', 'main');
  source.git('config', 'uploadpack.allowFilter', 'true');
  const { root, git, write } = repositoryAt(realpathSync(temporaryFolder()));
  const sparse = ['--filter=blob:none', '--no-checkout'];
  git('clone', '--quiet', ...sparse, `file://${source.root}`, '.');
  git('sparse-checkout', 'set', '--no-cone', '/a');
  git('checkout', '--quiet', 'main');
  git('branch', '--quiet', 'other', 'origin/other');
  write({ a: '3\n' });

  await commitFiles(root, 'Three', ['a']);
  expect(git('ls-tree', '--name-only', 'HEAD')).toBe('a\nb');
  await expect(checkoutBranch(root, 'other')).rejects.toThrow('git-files-missing');
  await expect(createBranch(root, 'new', 'other')).rejects.toThrow('git-files-missing');
  expect(git('status', '--porcelain')).toBe('');
});

test('keeps a shared repository open to its group', async () => {
  const { root, git, write } = testRepository({ a: '1\n' });
  git('config', 'core.sharedRepository', 'group');
  write({ a: '2\n' });
  await commitFiles(root, 'Two', ['a']);
  expect(statSync(join(root, '.git/refs/heads/main')).mode & 0o060).toBe(0o060);
});

test('names the branch of a repository without a commit, and none where HEAD stands alone', async () => {
  const { root, git, write } = testRepository();
  const empty = { root, current: 'main', head: null, branches: ['main'] };
  expect(await repoBranches(root)).toStrictEqual(empty);
  write({ a: '1\n' });
  await commitFiles(root, 'First', ['a']);
  git('checkout', '--quiet', '--detach');
  const head = git('rev-parse', 'HEAD').slice(0, 7);
  expect(await repoBranches(root)).toStrictEqual({ ...empty, current: null, head });
});

test('works in a linked working copy, and leaves the branches of the others to them', async () => {
  const { root, git } = testRepository({ a: '1\n' });
  const linked = repositoryAt(`${root}-linked`);
  onTestFinished(() => rmSync(linked.root, { recursive: true }));
  git('worktree', 'add', '--quiet', '-b', 'side', linked.root);
  linked.write({ a: '2\n' });
  await commitFiles(linked.root, 'Side', ['a']);
  expect(git('log', '-1', '--format=%s', 'side')).toBe('Side');
  await expect(checkoutBranch(linked.root, 'main')).rejects.toThrow('already');
  await createBranch(linked.root, 'next', 'side');
  expect(await repoBranches(root)).toMatchObject({
    current: 'main',
    branches: ['main', 'next', 'side'],
  });
});
