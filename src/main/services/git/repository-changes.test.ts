import { chmodSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { testRepository, withoutUserSettings } from '../../../../test/support/test-repository.ts';
import { fileDiff, repoChanges } from './repository-changes.ts';

beforeEach(() => withoutUserSettings());

const counts = async (folder: string) =>
  (await repoChanges(folder))?.changes.map(
    ({ path, status, additions, deletions }) => `${path} ${status} +${additions} -${deletions}`,
  );

test('lists what differs from the last commit, whatever is staged', async () => {
  const { root, git, write } = testRepository({
    'changed.txt': 'one\ntwo\n',
    'ends.txt': 'one\ntwo\n',
    'gone.txt': 'one\n',
    link: 'x',
    'run.sh': 'true\n',
    'unlisted.txt': 'same\n',
    'sub/имя с пробелом.txt': 'a\n',
    '.gitignore': 'ignored\n',
    ignores: 'elsewhere\n',
  });
  git('config', 'core.excludesFile', 'ignores');
  write({
    'changed.txt': 'one\n2\nthree\n',
    'ends.txt': 'one\r\ntwo\r\n',
    'staged.txt': 'new\n',
    'untracked.txt': 'new\n',
    ignored: 'x',
    elsewhere: 'x',
    'node_modules/a/index.js': 'x',
    'sub/имя с пробелом.txt': 'b\n',
  });
  rmSync(join(root, 'gone.txt'));
  rmSync(join(root, 'link'));
  symlinkSync('/etc/passwd', join(root, 'link'));
  chmodSync(join(root, 'run.sh'), 0o755);
  git('add', 'staged.txt', 'changed.txt');
  git('rm', '--cached', '--quiet', 'unlisted.txt');

  expect(await counts(root)).toStrictEqual([
    'changed.txt modified +2 -1',
    'gone.txt deleted +0 -1',
    'link modified +1 -1',
    'run.sh modified +0 -0',
    'staged.txt added +1 -0',
    'sub/имя с пробелом.txt modified +1 -1',
    'untracked.txt untracked +1 -0',
  ]);
  expect(await counts(join(root, 'sub'))).toStrictEqual(['sub/имя с пробелом.txt modified +1 -1']);
  expect((await fileDiff(root, 'link')).hunks[0]?.lines.map(({ text }) => text)).toStrictEqual([
    'x',
    '/etc/passwd',
  ]);
  expect(await repoChanges(temporaryFolder())).toBeNull();
});

test('counts the commits that the remote lacks', async () => {
  const remote = testRepository({ a: '1' });
  const { root, git } = testRepository({ a: '1' });
  git('remote', 'add', 'origin', remote.root);
  expect(await repoChanges(root)).toMatchObject({ branch: 'main', ahead: null });
  git('fetch', '--quiet', 'origin');
  git('reset', '--quiet', '--hard', 'origin/main');
  git('branch', '--quiet', '--set-upstream-to=origin/main');
  git('commit', '--quiet', '--allow-empty', '--message=More');
  expect(await repoChanges(root)).toMatchObject({ branch: 'main', ahead: 1 });
  git('checkout', '--quiet', '--detach');
  expect(await repoChanges(root)).toMatchObject({ branch: null, ahead: null });
});

test('names every file of a huge change, and counts the lines of the first ones', async () => {
  const { root, write } = testRepository();
  write(Object.fromEntries(Array.from({ length: 401 }, (_, at) => [`f${1000 + at}`, 'a\n'])));
  const found = await repoChanges(root);
  expect([found?.truncated, found?.changes.length]).toStrictEqual([true, 401]);
  expect(found?.changes.at(0)).toMatchObject({ path: 'f1000', additions: 1 });
  expect(found?.changes.at(-1)).toMatchObject({ path: 'f1400', additions: 0 });
});
