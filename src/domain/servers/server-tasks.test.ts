import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../tasks/task-settings.ts';
import {
  cloudServersFirst,
  localTaskHoldsFolder,
  projectForDirectory,
  serverModelFor,
  serverTaskSettings,
} from './server-tasks.ts';

test.each([
  ['opencode', 'unverified', 'none'],
  ['supervisor', 'bubblewrap', 'process'],
  ['cloud', 'firecracker', 'vm'],
] as const)('a task on a server of kind %s with %s has isolation "%s"', (kind, isolation, own) => {
  const settings = serverTaskSettings(DEFAULT_TASK_SETTINGS, { kind, isolation });
  expect(settings).toMatchObject({
    isolation: own,
    tools: { browser: true, computerUse: false, documents: false },
  });
});

test('only a running task of this computer holds its folders', () => {
  const folders = [{ path: '/work', mode: 'rw' }] as const;
  const local: TaskSettings = { ...DEFAULT_TASK_SETTINGS, folders };
  const executionTarget = { kind: 'remote', connectionId: 'c', directory: '/work' } as const;
  const holds = (chat: Partial<Parameters<typeof localTaskHoldsFolder>[0][number]>) =>
    localTaskHoldsFolder([{ folder: null, settings: local, ...chat }], path => path === '/work');
  expect(holds({})).toBe(true);
  expect(holds({ folder: '/work', settings: DEFAULT_TASK_SETTINGS })).toBe(true);
  expect(holds({ deletedAt: 1 })).toBe(false);
  expect(holds({ settings: { ...local, executionTarget } })).toBe(false);
});

test('a model is found by its provider first, then by its name alone', () => {
  const plain = { providerId: 'a', modelId: 'b/c' };
  const exact = { providerId: 'b', modelId: 'c' };
  expect(serverModelFor([plain, exact], 'b/c')).toBe(exact);
  expect(serverModelFor([plain], 'b/c')).toBe(plain);
  expect(serverModelFor([plain, exact], 'd')).toBeUndefined();
});

test('servers of the managed cloud are listed first', () => {
  const servers = [{ kind: 'opencode' }, { kind: 'supervisor' }, { kind: 'cloud' }];
  expect(cloudServersFirst(servers).map(({ kind }) => kind)).toEqual([
    'cloud',
    'opencode',
    'supervisor',
  ]);
});

test.each([
  ['/work/app/src', '/work/app'],
  ['/work/other', '/work/'],
  ['/work', '/work/'],
  ['/workbench', undefined],
  ['work/app', undefined],
  ['/work/../etc', undefined],
  ['/work/\0', undefined],
])('the path %j lies in the project at %s', (path, directory) => {
  const projects = [{ directory: '/work/' }, { directory: '/work/app' }];
  expect(projectForDirectory(projects, path)?.directory).toBe(directory);
});
