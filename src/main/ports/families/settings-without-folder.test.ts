import { expect, test } from 'vitest';
import type {
  SettingsDocument,
  StoredProject,
} from '../../../domain/settings/settings-document.ts';
import { DEFAULT_TASK_SETTINGS, type TaskFolder } from '../../../domain/tasks/task-settings.ts';
import { settingsWithoutFolder } from './settings-without-folder.ts';

const inside: TaskFolder = { path: '/work/notes', mode: 'ro' };
const beside: TaskFolder = { path: '/workshop', mode: 'rw' };

test('nothing in the settings names a withdrawn folder any more', () => {
  const settings: SettingsDocument = {
    theme: 'dark',
    defaultTask: { ...DEFAULT_TASK_SETTINGS, folders: [inside, beside] },
    grantedFolders: [{ path: '/work', mode: 'rw' }, beside],
    recentFolders: ['/work', '/workshop'],
  };
  expect(settingsWithoutFolder(settings, '/work')).toEqual({
    defaultTask: { ...DEFAULT_TASK_SETTINGS, folders: [beside] },
    grantedFolders: [beside],
    recentFolders: ['/workshop'],
  });
});

test.each<[string, Partial<StoredProject>, Partial<StoredProject> | null]>([
  ['that is only this folder goes', { ...inside }, null],
  ['elsewhere stays as it is', { ...beside }, { ...beside, updatedAt: 1 }],
  [
    'with other folders continues in the first of them',
    { id: 'p', ...inside, folders: [inside, beside] },
    { id: 'p', ...beside, folders: [beside], updatedAt: expect.any(Number) },
  ],
  [
    'of its own keeps its place in the list without any folder',
    { id: 'p', ...inside },
    { id: 'p', path: '', mode: 'ro', folders: [], updatedAt: expect.any(Number) },
  ],
])('a project %s', (_, project, left) => {
  const common = { name: 'Project', path: '', mode: 'rw', createdAt: 1, updatedAt: 1 } as const;
  const { projects } = settingsWithoutFolder({ projects: [{ ...common, ...project }] }, '/work');
  expect(projects).toEqual(left ? [{ ...common, ...left }] : []);
});
