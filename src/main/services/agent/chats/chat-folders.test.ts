import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import { grantedProjectFolder, memoryScopes } from './chat-folders.ts';

test.each([
  ['/work/app', ['/work/app'], '/work/app'],
  ['/work/app/../app/web', ['/other', '/work/app/'], '/work/app/../app/web'],
  ['/work/app/../secret', ['/work/app'], null],
  ['/work/application', ['/work/app'], null],
  ['/work/app', [], null],
])('the project %s is open to a task with %j: %s', (folder, paths, project) => {
  const folders = paths.map(path => ({ path, mode: 'rw' }) as const);
  const chat = { folder, settings: { ...DEFAULT_TASK_SETTINGS, folders } };
  expect(grantedProjectFolder(chat)).toBe(project);
  expect(memoryScopes(chat)).toEqual(project === null ? [null] : [null, project]);
});
