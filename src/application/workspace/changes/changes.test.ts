import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { chat } from '../../../../test/support/records/chat-records.ts';
import type { FileChange, RepositoryChanges } from '../../../domain/git/repository-changes.ts';
import { remoteWorkspacePath } from '../../../domain/servers/remote-workspace-path.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { ChangesReader } from './changes-reader.ts';
import type { ReadChanges, RootChanges } from './changes-snapshot.ts';
import { diffBlocks } from './diff-blocks.ts';
import { gitActionSets } from './git-action-sets.ts';

beforeEach(() => {
  vi.useFakeTimers({ now: 100_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

function changed(path: string, additions = 1): FileChange {
  return { path, status: 'modified', additions, deletions: 0, binary: false };
}

function repository(path: string, changes: Partial<RepositoryChanges> = {}): RootChanges {
  const root = { path, label: path, kind: 'folder' } as const;
  const clean = { root: path, branch: 'main', changes: [], truncated: false };
  return { root, changes: { ...clean, ...changes } };
}

function listOf(...files: readonly FileChange[]): ReadChanges {
  return { repos: [repository('/r', { changes: files })], error: null, unrecorded: null };
}

test('the list follows the agent without reading all the time', async () => {
  let feed = {};
  const reader = new ChangesReader(
    async () => listOf(),
    () => feed,
  );
  reader.setActive(true);
  const delayAfter = (milliseconds: number, needsFresh = false) => {
    vi.advanceTimersByTime(milliseconds);
    return reader.refreshDelay('git', needsFresh);
  };
  expect(delayAfter(0)).toBe(0);
  await reader.refresh('git');
  expect(delayAfter(4999)).toBeNull();
  expect(delayAfter(0, true)).toBe(0);
  expect(delayAfter(1)).toBe(0);

  await reader.refresh('git');
  feed = {};
  expect(delayAfter(999)).toBe(300);
  expect(delayAfter(1)).toBe(0);
});

test('what is asked for during a reading is read after it; what comes too late is dropped', async () => {
  const answers: ((read: ReadChanges) => void)[] = [];
  const reader = new ChangesReader(
    () => new Promise(resolve => answers.push(resolve)),
    () => null,
  );
  reader.setActive(true);
  const first = reader.refresh('git');
  void reader.refresh('git');
  void reader.refresh('git');
  answers[0]?.(listOf(changed('a')));
  await first;
  const shown = reader.snapshot('git');
  expect([answers.length, shown?.version]).toEqual([2, 1]);

  reader.setActive(false);
  answers[1]?.(listOf());
  await vi.advanceTimersByTimeAsync(0);
  expect(reader.snapshot('git')).toBe(shown);
  reader.setActive(true);
  expect(reader.refreshDelay('git', false)).toBe(0);

  // An equal list is the same object, so that nothing is drawn again for it.
  const second = reader.refresh('git');
  answers[2]?.(listOf(changed('a')));
  await second;
  const [before, after] = [shown, reader.snapshot('git')].map(
    snapshot => snapshot?.repos[0]?.changes?.changes,
  );
  expect(after).toBe(before);
});

test('only a repository of its own is committed, pushed and pulled', () => {
  const server = remoteWorkspacePath('chat');
  const managed = remoteWorkspacePath('managed');
  const place = { kind: 'remote', connectionId: 'server', directory: '/workspace' } as const;
  const executionTarget = { ...place, environmentId: 'env_1' };
  const chats = [
    chat('chat', { settings: { ...DEFAULT_TASK_SETTINGS, executionTarget: place } }),
    chat('managed', { settings: { ...DEFAULT_TASK_SETTINGS, executionTarget } }),
  ];
  const files = [changed('a')];
  const sets = gitActionSets(
    [
      repository('/inner', { root: '/', changes: files }),
      repository('/pushed', { ahead: 0, changes: files }),
      repository('/ahead', { ahead: 2 }),
      repository('/detached', { branch: null, changes: files }),
      repository(server, { root: '/srv', ahead: null, changes: files }),
      repository(managed, { ahead: null, changes: files }),
      { root: { path: '/plain', label: '', kind: 'folder' }, changes: null },
    ],
    'linux',
    chats,
  );
  const paths = (repos: readonly RootChanges[]) => repos.map(({ root }) => root.path);
  expect(paths(sets.changed)).toEqual(['/inner', '/pushed', '/detached', server, managed]);
  expect(paths(sets.committable)).toEqual(['/pushed', '/detached', server]);
  expect(paths(sets.push)).toEqual(['/ahead', server]);
  expect(paths(sets.pull)).toEqual(['/pushed', '/ahead']);
  expect(sets.ahead).toBe(2);
});

test('a long hunk is drawn in blocks, of which the first has its header', () => {
  const line = { kind: 'ctx', text: '', oldNo: 1, newNo: 1 } as const;
  const hunks = [
    { header: '@@ 1', lines: Array(130).fill(line) },
    { header: '@@ 2', lines: [] },
  ];
  expect(diffBlocks(hunks).map(({ header, lines }) => [header, lines.length])).toEqual([
    ['@@ 1', 64],
    [null, 64],
    [null, 2],
    ['@@ 2', 0],
  ]);
});
