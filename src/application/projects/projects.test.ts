import { describe, expect, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import { openScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import type { StoredProject } from '../../domain/settings/settings-document.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskFolder,
  type TaskSettings,
} from '../../domain/tasks/task-settings.ts';
import { type AppState, INITIAL_APP_STATE } from '../app/app-state.ts';
import { AppStore } from '../app/app-store.ts';
import { DEFAULT_SETTINGS, type WindowSettings } from '../app/default-settings.ts';
import { deriveProjects } from './derive-projects.ts';
import { ProjectsController } from './projects-controller.ts';
import { taskSettingsForProject } from './task-settings-for-project.ts';

const rw = (path: string): TaskFolder => ({ path, mode: 'rw' });
const ro = (path: string): TaskFolder => ({ path, mode: 'ro' });
const task = (fields: Partial<TaskSettings>) => ({ ...DEFAULT_TASK_SETTINGS, ...fields });
const HOME = { connectionId: 'server', projectId: 'there', directory: '/srv/site' };

const { ports, toasts } = (await openScriptedWindow()).app;

function named(id: string, folders: readonly TaskFolder[], updatedAt = 0): StoredProject {
  const path = folders[0]?.path ?? '';
  return { id, path, folders, name: id, mode: 'rw', createdAt: 0, updatedAt };
}

function chatIn(id: string, folder: TaskFolder, updatedAt = 0): ChatRecord {
  return chat(id, { folder: folder.path, updatedAt, settings: task({ folders: [folder] }) });
}

function open(settings: Partial<WindowSettings> = {}, state: Partial<AppState> = {}) {
  const store = new AppStore({
    ...INITIAL_APP_STATE,
    chatsRead: true,
    ...state,
    settings: { ...DEFAULT_SETTINGS, ...settings },
  });
  const projects = new ProjectsController({
    store,
    ports,
    toasts,
    localPlace: true,
    patchSettings: change => store.patch(old => ({ settings: { ...old.settings, ...change } })),
  });
  return { store, projects, settings: () => store.get().settings };
}

test('the list holds stored projects and the folders of chats, by their last activity', () => {
  const chats = [
    chatIn('a', ro('/work/site'), 1),
    chatIn('b', rw('/work/site'), 4),
    chatIn('c', ro('/work/site'), 2),
    chatIn('moved', rw('/work/old'), 9),
    chatIn('out', rw('/work/gone'), 9),
    chatIn('root', ro('/'), 3),
  ];
  const stored = [named('empty', [], 5), named('book', [rw('/book')])];
  const entries = deriveProjects(chats, stored, { moved: 'book', out: '' });
  expect(entries.map(({ name, chats, mode, derived }) => [name, chats, mode, derived])).toEqual([
    ['book', 1, 'rw', false],
    ['empty', 0, 'rw', false],
    ['site', 3, 'rw', true],
    ['/', 1, 'ro', true],
  ]);
});

describe('the settings of a task that is given to a project', () => {
  const projects = [
    named('book', [rw('/book'), ro('/notes')]),
    named('bare', []),
    { path: '/site', name: 'site', mode: 'rw', createdAt: 0, updatedAt: 0, remote: HOME } as const,
  ];
  const choose = (settings: TaskSettings, key: string | null) =>
    taskSettingsForProject(settings, key, {
      projects,
      defaults: task({ approvals: 'always' }),
      localPlace: true,
      modeOf: () => 'ro',
    });
  const inBook = task({
    projectId: 'book',
    projectPath: '/book',
    folders: [rw('/book'), ro('/notes'), rw('/own')],
  });

  test.each([
    ['none', null, [null, undefined, [rw('/own')]]],
    ['one without folders', 'bare', ['bare', undefined, [rw('/own')]]],
    ['a folder', '/x', [undefined, '/x', [ro('/x'), rw('/own')]]],
    ['a folder that it has', '/own', [undefined, '/own', [ro('/own')]]],
  ])('keep the folders that the user added: %s', (_, key, expected) => {
    const { projectId, projectPath, folders } = choose(inBook, key);
    expect([projectId, projectPath, folders]).toEqual(expected);
  });

  test('go to its server, and come back as the defaults with their model', () => {
    const there = choose({ ...inBook, modelId: 'm', reasoningEffort: 'high' }, '/site');
    expect(there).toMatchObject({ folders: [], modelId: 'tarn/m', executionTarget: HOME });
    expect(choose(there, null)).toMatchObject({
      projectId: null,
      executionTarget: { kind: 'local' },
      modelId: 'm',
    });
    expect(choose(there, 'book')).toMatchObject({
      projectId: 'book',
      executionTarget: { kind: 'local' },
      approvals: 'always',
      tools: DEFAULT_TASK_SETTINGS.tools,
      modelId: 'm',
      reasoningEffort: 'high',
    });
  });
});

test('a project without a name is called after its first folder, and holds each folder once', () => {
  const { projects, settings } = open();
  const id = projects.createProject(' ', [rw('/work/site/'), rw('/b'), ro('/work/site/')]);
  expect(id).toMatch(/^project_[0-9a-f]{32}$/);
  expect(settings().projects).toMatchObject([
    { id, name: 'site', path: '/work/site/', mode: 'ro', folders: [ro('/work/site/'), rw('/b')] },
  ]);
});

test.each<[string, (projects: ProjectsController) => unknown]>([
  ['invalid-project', projects => projects.createProject('', [])],
  ['invalid-project', projects => projects.renameProject('p1', 'x'.repeat(301))],
  ['invalid-project', projects => projects.createProject('x', Array(33).fill(rw('/a')))],
  ['unknown-project', projects => projects.renameProject('/nowhere', 'x')],
  ['project-limit', projects => projects.createProject('x', [])],
  ['project-limit', projects => projects.renameProject('/site', 'x')],
])('%s changes nothing (%#)', (code, act) => {
  const full = Array.from({ length: 64 }, (_, index) => named(`p${index}`, []));
  const { projects, settings } = open({ projects: full }, { chats: [chatIn('a', rw('/site'))] });
  expect(() => act(projects)).toThrow(code);
  expect(settings().projects).toBe(full);
});

test('a renamed folder is stored with the access it had; a named project follows its folders', () => {
  const { projects, settings } = open(
    { projects: [named('book', [rw('/book')])] },
    { chats: [chatIn('a', ro('/site'))] },
  );
  projects.renameProject('/site', ' Shop ');
  projects.saveProject('book', { folders: [ro('/notes')] });
  expect(settings().projects).toMatchObject([
    { id: 'book', name: 'book', path: '/notes', mode: 'ro', createdAt: 0 },
    { name: 'Shop', path: '/site', mode: 'ro' },
  ]);
});

test('the new task that waits in a project follows the changes of its folders', () => {
  const folders = [rw('/book'), rw('/notes')];
  const draftSettings = task({
    projectId: 'book',
    projectPath: '/book',
    folders: [...folders, rw('/own')],
  });
  const { projects, store } = open({ projects: [named('book', folders)] }, { draftSettings });
  projects.saveProject('book', { folders: [ro('/notes')] });
  expect(store.get().draftSettings).toMatchObject({
    projectId: 'book',
    projectPath: '/notes',
    folders: [ro('/notes'), rw('/own')],
  });
});

test('a removed project lets go of its chats, of the draft, and of rules that nobody else uses', () => {
  const book = named('book', [rw('/book'), rw('/shared'), rw('/used')]);
  const inBook = task({ projectId: 'book', projectPath: '/book', folders: [rw('/book')] });
  const { projects, settings, store } = open(
    {
      projects: [book, named('other', [rw('/shared')])],
      decisionAgents: { book: 'a', '/book': 'a', '/shared': 'b', '/used': 'c', '/else': 'd' },
    },
    {
      chats: [chat('own', { folder: '/book', settings: inBook }), chatIn('b', rw('/used'))],
      draftSettings: inBook,
    },
  );
  projects.removeProject('book');
  const { chats, draftSettings } = store.get();
  const left = deriveProjects(chats, settings().projects, settings().chatProjects);
  expect(left.map(({ path }) => path)).toEqual(['other', '/used']);
  expect(Object.keys(settings().decisionAgents)).toEqual(['/shared', '/used', '/else']);
  expect(draftSettings).toMatchObject({ projectId: null, folders: [] });
});

test('where the chats belong is not forgotten while their list could not be read', () => {
  const { projects, settings } = open({ chatProjects: { a: '/site' } }, { chatsRead: false });
  projects.moveChatToProject('b', '/site');
  projects.removeProject('/other');
  expect(settings().chatProjects).toEqual({ a: '/site', b: '/site' });
});
