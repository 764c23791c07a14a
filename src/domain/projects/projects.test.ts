import { expect, test } from 'vitest';
import type { StoredProject } from '../settings/settings-document.ts';
import { DEFAULT_TASK_SETTINGS } from '../tasks/task-settings.ts';
import {
  capChatProjects,
  chatProjectPath,
  chatsOfProject,
  detachProjectChats,
  mergeProjectHomes,
  moveChatProject,
  projectDisplayName,
  projectForSettings,
} from './projects.ts';

const chat = (id: string, folder: string | null = '/work') => ({
  id,
  folder,
  settings: DEFAULT_TASK_SETTINGS,
});
const project = (fields: Partial<StoredProject>): StoredProject => ({
  path: '/work',
  name: '',
  mode: 'rw',
  createdAt: 0,
  updatedAt: 0,
  ...fields,
});

test('a chat keeps an override only where it differs from the project of its task', () => {
  const chats = [chat('a'), chat('b')];
  const moved = moveChatProject(chats, 'a', null, {});
  expect(moved).toEqual({ a: '' });
  expect(chats.map(one => chatProjectPath(one, moved))).toEqual([null, '/work']);
  expect(moveChatProject(chats, 'a', '/work', moved)).toEqual({});
  expect(moveChatProject(chats, 'gone', '/work', { gone: 'x', b: 'y' })).toEqual({ b: 'y' });
});

test('chats of a removed project belong to none from then on', () => {
  const chats = [chat('a'), chat('b', null), chat('c')];
  const overrides = detachProjectChats(chats, '/work', { b: '/work', c: 'other', gone: 'x' });
  expect(overrides).toEqual({ c: 'other', a: '', b: '' });
  expect(chatsOfProject(chats, '/work', overrides)).toEqual([]);
});

test('as long as the chats could not be read, none of their overrides is forgotten', () => {
  const overrides = { a: 'one', b: 'two' };
  expect(detachProjectChats(null, 'one', overrides)).toEqual({ a: '', b: 'two' });
  expect(moveChatProject(null, 'a', 'two', overrides)).toEqual({ a: 'two', b: 'two' });
  expect(detachProjectChats([], 'one', overrides)).toEqual({});
});

test('only so many overrides are kept, the newest', () => {
  const entries = Array.from({ length: 5000 }, (_, index) => [`chat_${index}`, 'p'] as const);
  const kept = Object.keys(capChatProjects(null, entries));
  expect([kept.length, kept[0]]).toEqual([4096, 'chat_904']);
});

test('a task finds its project by id, by path, or by its first folder', () => {
  const projects = [project({ id: 'project_1' }), project({ path: '/work' })];
  const find = (fields: object, fallback?: string) =>
    projectForSettings({ ...DEFAULT_TASK_SETTINGS, ...fields }, projects, fallback);
  expect(find({ projectId: 'project_1', projectPath: '/work' })).toBe(projects[0]);
  expect(find({ folders: [{ path: '/work', mode: 'rw' }] })).toBe(projects[1]);
  expect(find({ projectId: null, projectPath: '/work' }, '/work')).toBeUndefined();
});

test('a project without a name is named after its first folder', () => {
  expect(projectDisplayName(' ', [{ path: 'C:\\work\\site\\' }])).toBe('site');
  expect(projectDisplayName(' Site ', [{ path: '/work' }])).toBe('Site');
  expect(projectDisplayName('', [])).toBe('');
});

test('the host alone says where projects live', () => {
  const remote = { connectionId: 'c', projectId: 'p', directory: '/d' };
  const own = [project({ id: '1', name: 'mine', remote }), project({ id: '2' })];
  const reported = [project({ id: '3' }), project({ id: '1' }), project({ id: '2', remote })];
  expect(mergeProjectHomes(own, reported)).toEqual([
    project({ id: '1', name: 'mine' }),
    project({ id: '2', remote }),
    project({ id: '3' }),
  ]);
});
