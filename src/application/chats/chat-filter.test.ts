import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import { filterChatsByText } from './chat-filter.ts';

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
