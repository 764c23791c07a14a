import { readdirSync, readFileSync, realpathSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { startGitServer } from '../../../../test/support/git-server.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import {
  repositoryAt,
  type TestRepository,
  testRepository,
  withoutUserSettings,
} from '../../../../test/support/test-repository.ts';
import type { MessageBoxOptions } from '../../../shell/shell.ts';
import { createCore } from '../../core/create-core.ts';

beforeEach(() => withoutUserSettings());

test('a push asks once for each address, and goes nowhere else', async () => {
  const server = await startGitServer();
  const repository = testRepository({ a: '1\n' });
  const { call, asked, answer, kept } = await coreFor(repository.root);
  const commitOf = ({ git }: TestRepository) => git('for-each-ref', '--format=%(objectname)');
  const head = () => repository.git('rev-parse', 'HEAD');
  repository.git('remote', 'add', 'origin', `${server.url}/notes.git`);

  answer(1);
  await expect(call('git.push')).rejects.toThrow('push-declined');
  expect(commitOf(server.notes)).toBe('');

  answer(0);
  expect(await call('git.push')).toEqual({ branch: 'main', remote: 'origin', upToDate: false });
  expect(commitOf(server.notes)).toBe(head());
  expect(repository.git('rev-parse', '--abbrev-ref', 'main@{upstream}')).toBe('origin/main');
  expect(asked).toHaveLength(2);
  expect(asked[1]?.detail).toContain(`origin → ${server.url}/notes.git`);

  repository.git('commit', '--quiet', '--allow-empty', '--message=Next');
  expect(await call('git.changes')).toMatchObject({ ahead: 1 });
  expect(await call('git.push')).toMatchObject({ upToDate: false });
  expect(await call('git.push')).toMatchObject({ upToDate: true });
  expect(asked).toHaveLength(2);

  repository.git('remote', 'set-url', 'origin', `${server.url}/other.git`);
  answer(1);
  await expect(call('git.push')).rejects.toThrow('push-declined');
  expect(asked).toHaveLength(3);

  // Git would push to both, whichever the user has seen.
  repository.git('config', '--add', 'remote.origin.pushurl', `${server.url}/notes.git`);
  repository.git('config', '--add', 'remote.origin.pushurl', `${server.url}/other.git`);
  await expect(call('git.push')).rejects.toThrow('push-several-targets');
  repository.git('config', '--unset-all', 'remote.origin.pushurl');

  // The agent changes the address while the user reads the question.
  repository.git('remote', 'set-url', 'origin', `${server.url}/notes.git?`);
  answer(() => {
    repository.git('remote', 'set-url', 'origin', `${server.url}/other.git`);
    return 0;
  });
  await expect(call('git.push')).rejects.toThrow('push-target-unconfirmed');
  expect(commitOf(server.other)).toBe('');

  // A token in the address is neither shown nor kept.
  const withToken = server.url.replace('//', '//me:ghp_0123456789@');
  repository.git('remote', 'set-url', 'origin', `${withToken}/notes.git`);
  answer(0);
  const before = asked.length;
  await call('git.push');
  await call('git.push');
  expect(asked).toHaveLength(before + 1);
  expect(asked.at(-1)?.detail).toContain('//***@');
  expect(kept()).toContain('//***@');
  expect(kept()).not.toContain('ghp_');

  repository.git('config', 'core.sshCommand', 'ssh -v');
  await expect(call('git.push')).rejects.toThrow('push-config-refused: core.sshcommand');
});

test('a pull brings what is new, and overwrites nothing', async () => {
  const server = await startGitServer();
  const theirs = testRepository({ a: '1\n', '.gitignore': 'own\n' });
  theirs.git('push', '--quiet', server.notes.root, 'main');
  const root = join(realpathSync(temporaryFolder()), 'clone');
  theirs.git('clone', '--quiet', server.notes.root, root);
  const mine = repositoryAt(root);
  mine.git('remote', 'set-url', 'origin', `${server.url}/notes.git`);
  const { call, asked } = await coreFor(root);
  const push = (files: Record<string, string>) => {
    theirs.write(files);
    theirs.git('add', '--all', '--force');
    theirs.git('commit', '--quiet', '--message=More');
    theirs.git('push', '--quiet', server.notes.root, 'main');
  };

  expect(await call('git.pull')).toMatchObject({ upToDate: true, commits: 0 });
  push({ a: '2\n' });
  push({ a: '3\n' });
  const pulled = { branch: 'main', remote: 'origin', upToDate: false, commits: 2 };
  expect(await call('git.pull')).toEqual(pulled);
  expect(asked).toEqual([]);

  mine.write({ own: 'a secret that git ignores' });
  push({ own: 'theirs' });
  await expect(call('git.pull')).rejects.toThrow('pull-local-changes');
  expect(mine.git('status', '--porcelain')).toBe('');
  mine.git('commit', '--quiet', '--allow-empty', '--message=Mine');
  await expect(call('git.pull')).rejects.toThrow('pull-diverged');
  mine.git('checkout', '--quiet', '-b', 'new');
  await expect(call('git.pull')).rejects.toThrow('pull-no-upstream');
  await expect(call('git.pull', 'tarn-remote://chat/')).rejects.toThrow('remote-pull-unsupported');
});

test('only what the user opened is shown and changed', async () => {
  const { root, write, git } = testRepository({ 'open/a': '1\n', 'closed/a': '1\n' });
  const { call } = await coreFor(join(root, 'open'));
  write({ 'open/a': '2\n', 'closed/a': '2\n' });
  symlinkSync('../closed/a', join(root, 'open/link'));

  expect(await call('git.changes')).toMatchObject({
    changes: [{ path: 'open/a' }, { path: 'open/link' }],
  });
  expect(await call('git.branches')).toBeNull();
  expect(await call('git.diff', undefined, 'open/a')).toMatchObject({ status: 'modified' });
  for (const [method, ...args] of [
    ['git.diff', 'closed/a'],
    ['git.diff', 'open/link'],
    ['git.commit', 'Message', ['open/a']],
    ['git.checkout', 'main'],
    ['git.createBranch', 'new'],
    ['git.push'],
    ['git.pull'],
  ] as const) {
    await expect(call(method, undefined, ...args)).rejects.toThrow(
      /outside the granted|of its own/,
    );
  }
  await expect(call('git.changes', root)).rejects.toThrow('outside the folders');
  expect(git('branch', '--format=%(refname:short)')).toBe('main');
});

test('a repository that the user opened by a link is known by the path of the link', async () => {
  const { root, write } = testRepository({ a: '1\n' });
  const link = join(temporaryFolder(), 'link');
  symlinkSync(root, link);
  const { call } = await coreFor(link);
  write({ a: '2\n' });
  expect(await call('git.changes')).toMatchObject({ root: link, changes: [{ path: 'a' }] });
  await call('git.commit', undefined, 'Message', ['a']);
  expect(await call('git.changes')).toMatchObject({ changes: [] });
});

/** The user opened the folder, and answers every question as it was last said. */
async function coreFor(folder: string) {
  const asked: MessageBoxOptions[] = [];
  let reply: () => number = () => 0;
  const { platform, folder: data } = testPlatform({
    openDialog: async () => [folder],
    async messageBox(question) {
      asked.push(question);
      return reply();
    },
  });
  const core = await createCore(platform);
  onTestFinished(() => core.shutdown());
  await core.dispatch('sandbox.pickFolder', []);
  return {
    asked,
    /** All that the database holds, the part that is yet to be merged included. */
    kept: () =>
      readdirSync(data)
        .filter(name => name.startsWith('verdal.sqlite'))
        .map(name => readFileSync(join(data, name), 'latin1'))
        .join(),
    call: (method: string, path = folder, ...args: readonly unknown[]) =>
      core.dispatch(method, [path, ...args]),
    answer(given: number | (() => number)) {
      reply = typeof given === 'number' ? () => given : given;
    },
  };
}
