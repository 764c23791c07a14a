import { expect, test } from 'vitest';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../domain/tasks/task-settings.ts';

test('a project that a task takes along lives on the server, also when the server then refuses it', async () => {
  const project = { path: '/work/notes', name: 'Notes', mode: 'rw', createdAt: 1, updatedAt: 1 };
  const remote = { connectionId: 'attic', projectId: 'notes', directory: '/projects/notes' };
  const { app, answers } = await startScriptedWindow({
    'settings.load': { projects: [project] },
    'remote.projects': [{ id: 'notes', directory: remote.directory, name: 'Notes' }],
    'remote.createJob': new Error('remote-scheduled-model-unavailable'),
    'remote.jobs': [],
    'remote.jobRuns': [],
  });
  answers['remote.prepareProject'] = (settings: TaskSettings) => {
    answers['settings.load'] = { projects: [{ ...project, remote }] };
    const { connectionId, directory } = remote;
    const executionTarget = { kind: 'remote', connectionId, directory };
    return { ...settings, folders: [], executionTarget };
  };
  const input = {
    name: 'Brief',
    prompt: 'Sum up the night',
    schedule: { kind: 'manual' },
    timezone: 'UTC',
    enabled: true,
    settings: { ...DEFAULT_TASK_SETTINGS, projectPath: project.path },
    requestId: 'request',
  } as const;
  const saving = app.serverSchedules.save({ id: 'attic', kind: 'opencode' }, input, () => {});
  await expect(saving).rejects.toThrow('remote-scheduled-model-unavailable');
  await expect.poll(() => app.store.get().settings.projects).toMatchObject([{ remote }]);
});
