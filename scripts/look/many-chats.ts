/** The lists of a user who has worked for a while: chats with titles of all lengths, and a project. */
import { DEFAULT_TASK_SETTINGS } from '../../src/domain/tasks/task-settings.ts';
import type { Stage } from './stage.ts';

const WORDS = {
  en: {
    project: 'Spring fair',
    titles: [
      'Plan the spring fair',
      'Compare the offers of three caterers and write to the cheapest',
      'Invoices of March',
      'A poster for the fair',
      'Why does the printer print the last page twice, and how can it be kept from that for good',
      'Sort the photos',
      'Shopping list',
      'Letter to the landlord',
      'Budget for the fair',
      'Translate the manual',
      'Backup of the old laptop',
      'Names for the cat',
    ],
  },
  ru: {
    project: 'Весенняя ярмарка',
    titles: [
      'План весенней ярмарки',
      'Сравни предложения трёх поставщиков и напиши самому дешёвому',
      'Счета за март',
      'Афиша ярмарки',
      'Почему принтер печатает последнюю страницу дважды и как отучить его от этого насовсем',
      'Разобрать фотографии',
      'Список покупок',
      'Письмо хозяину квартиры',
      'Бюджет ярмарки',
      'Перевести инструкцию',
      'Копия старого ноутбука',
      'Имена для кота',
    ],
  },
};

const PROJECT_ID = `project_${'0a'.repeat(16)}`;

export async function keepManyChats({ app, t }: Stage): Promise<void> {
  const { project, titles } = WORDS[t.language];
  const ids = titles.map((_, index) => `chat_req_${String(index).padStart(32, '0')}`);
  for (const [index, id] of ids.entries()) {
    await app.call('sandbox.confirmHostAccess', `create:${id}`);
    await app.call('agent.createChat', DEFAULT_TASK_SETTINGS, id);
    await app.call('agent.rename', id, titles[index] ?? '');
  }
  await app.call('agent.pin', String(ids[0]), true);
  const saved = (await app.call('settings.load')) ?? {};
  const folders = [{ path: '/home/ada/fair', mode: 'rw' } as const];
  const times = { createdAt: 0, updatedAt: 1 };
  const fair = { id: PROJECT_ID, path: '', name: project, folders, mode: 'rw', ...times } as const;
  const chatProjects = Object.fromEntries([0, 1, 3, 8].map(index => [ids[index], PROJECT_ID]));
  await app.call('settings.save', { ...saved, projects: [fair], chatProjects }, saved);
  await app.see(project);
}
