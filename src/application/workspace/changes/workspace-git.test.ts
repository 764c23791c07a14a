import { expect, test } from 'vitest';
import { startScriptedWindow } from '../../../../test/support/window/scripted-window.ts';
import type { RepositoryChanges } from '../../../domain/git/repository-changes.ts';
import type { PaneRoot } from './pane-root.ts';
import type { Reviewed } from './workspace-git.ts';

const [one, two, three] = ['/one', '/two', '/three'].map(
  (path): PaneRoot => ({ path, label: path.slice(1), kind: 'folder' }),
) as [PaneRoot, PaneRoot, PaneRoot];

function changesOf(...paths: readonly string[]): RepositoryChanges {
  const change = { status: 'modified', additions: 1, deletions: 0, binary: false } as const;
  const changes = paths.map(path => ({ path, ...change }));
  return { root: '/', branch: 'main', changes, truncated: false };
}

const diffOf = (_: string, path: string) => ({
  path,
  status: 'modified',
  binary: false,
  truncated: false,
  hunks: [],
});
const messageOf = ({ folder, count, diff: text }: Reviewed) => `${folder} ${count}: ${text}`;

test('without a chat the review waits in the draft of a new task, unless that is taken', async () => {
  const { app } = await startScriptedWindow({ 'git.diff': diffOf });
  const sets = [
    { root: one, changes: changesOf('a') },
    { root: two, changes: changesOf('b') },
  ];
  const review = () => app.workspaceGit.review(sets, null, () => true, messageOf);
  expect(await review()).toBe('drafted');
  const drafted = 'one 1: diff -- a/a b/a\n\ntwo 1: diff -- a/b b/b';
  expect(app.drafts.get('').text).toBe(drafted);
  expect(await review()).toBe('draft-busy');
  expect(app.drafts.get('').text).toBe(drafted);
});

test.each([
  ['empty', new Error('unreadable'), true],
  ['cancelled', diffOf, false],
])('nothing is written when the review is %s', async (result, answer, isWanted) => {
  const { app } = await startScriptedWindow({ 'git.diff': answer });
  const sets = [{ root: one, changes: changesOf('a') }];
  expect(await app.workspaceGit.review(sets, null, () => isWanted, messageOf)).toBe(result);
  expect(app.drafts.get('').text).toBe('');
});

test('a failed commit ends the run and keeps what was committed before it', async () => {
  const { app, argumentsOf } = await startScriptedWindow({
    'git.commit': (path: string) =>
      path === '/two' ? new Error('locked') : { oid: 'x', summary: `1 → ${path}` },
  });
  const chosen = [one, two, three].map(root => ({ root, paths: ['a'] }));
  const outcome = await app.workspaceGit.commit(chosen, 'Message');
  expect(outcome).toMatchObject({
    summaries: ['1 → /one'],
    failure: { error: { message: 'locked' } },
  });
  expect(argumentsOf('git.commit').map(([path]) => path)).toEqual(['/one', '/two']);
});

test('a push that fails holds up no other', async () => {
  const pushed = { branch: 'main', remote: 'origin', upToDate: false };
  const { app } = await startScriptedWindow({
    'git.push': (path: string) => (path === '/one' ? new Error('offline') : pushed),
  });
  expect(await app.workspaceGit.pushAll([one, two])).toMatchObject([
    { root: one, ok: false },
    { root: two, ok: true, result: pushed },
  ]);
});
