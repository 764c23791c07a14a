import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../domain/tasks/task-settings.ts';
import { filterChatsByText } from '../chats/chat-filter.ts';
import { languageServerConsentState } from '../language-tools/language-servers.ts';
import { splitCommandLine } from '../settings/command-lines.ts';
import { capTaskFolders, settingsForPlace, targetReachable } from './task-places.ts';

const server = { kind: 'remote', connectionId: 'c', directory: '/w' } as const;

test.each([
  [`run  "two words" ''`, ['run', 'two words', '']],
  [`a'b c'"d" "it's"`, ['ab cd', "it's"]],
  [` open 'to the end `, ['open', 'to the end ']],
  ['  ', []],
])('%s is split into words', (line, words) => {
  expect(splitCommandLine(line)).toEqual(words);
});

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

test.each([
  ['declined', 'will-download'],
  ['installed', 'installed'],
])('a language server that was %s and is then allowed is %s', (state, next) => {
  const consent = { allowed: ['a'], declined: ['a'] };
  expect(languageServerConsentState({ id: 'a', state }, consent).state).toBe(next);
});

test('chats are found by title, second name or folder, however the letter ё is written', () => {
  const chat = (title: string, folder: string | null) => ({
    title,
    folder,
    settings: DEFAULT_TASK_SETTINGS,
  });
  const chats = [chat('Отчёт', null), chat('Новая задача', '/отчеты'), chat('Other', null)];
  expect(filterChatsByText(chats, ' ОТЧЕТ ')).toEqual(chats.slice(0, 2));
  expect(filterChatsByText(chats, 'new', ({ folder }) => (folder ? 'New task' : ''))).toEqual([
    chats[1],
  ]);
});
