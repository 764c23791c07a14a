import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../domain/tasks/task-settings.ts';
import { capTaskFolders, settingsForPlace, targetReachable } from './task-places.ts';

const server = { kind: 'remote', connectionId: 'c', directory: '/w' } as const;

test('a server isolates its tasks itself, and the choices for this computer come back with it', () => {
  const task: TaskSettings = {
    ...DEFAULT_TASK_SETTINGS,
    isolation: 'process',
    modelId: 'm',
    projectId: 'project_1',
    folders: [{ path: '/w', mode: 'rw' }],
  };
  const there = settingsForPlace(task, server, task);
  expect(there).toMatchObject({ isolation: 'none', modelId: 'tarn/m', tools: { browser: false } });
  expect(settingsForPlace(there, server, task).modelId).toBe('tarn/m');
  const back = settingsForPlace(
    there,
    { kind: 'local' },
    { ...DEFAULT_TASK_SETTINGS, projectPath: '/x' },
  );
  expect(back).toEqual({
    ...DEFAULT_TASK_SETTINGS,
    projectId: 'project_1',
    folders: task.folders,
    executionTarget: { kind: 'local' },
  });
});

test('a place on a server is within reach while its connection stands', () => {
  expect(targetReachable(server, [{ id: 'c', status: 'connected' }])).toBe(true);
  expect(targetReachable(server, [{ id: 'c', status: 'connecting' }])).toBe(false);
  expect(targetReachable(null, [])).toBe(true);
});

test('only so many folders go with a task', () => {
  const withFolders = (length: number): TaskSettings => ({
    ...DEFAULT_TASK_SETTINGS,
    folders: Array.from({ length }, (_, index) => ({ path: `/${index}`, mode: 'rw' })),
  });
  expect(capTaskFolders(withFolders(33))).toEqual(withFolders(32));
});
