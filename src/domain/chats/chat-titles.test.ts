import { expect, test } from 'vitest';
import { cleanTitle, derivedChatTitle, isUntitled, titleFromTask } from './chat-titles.ts';

test.each([
  ['\n\n## Title: «Fix the login».\nBecause …', 'Fix the login'],
  ['**Заголовок: `Отчёт за май`**', 'Отчёт за май'],
  ['“Plan  a trip.”', 'Plan a trip'],
  [' \n\r\n', null],
  ['"..."', null],
  ['word '.repeat(40), `${'word '.repeat(14)}word…`],
  ['😀'.repeat(50), `${'😀'.repeat(39)}…`],
])('the model’s answer %j gives the title %j', (answer, title) => {
  expect(cleanTitle(answer)).toBe(title);
});

test.each([
  ['  Sort my photos. Then  delete doubles.', 'Sort my photos.'],
  ['Update to v1.2 now\nplease', 'Update to v1.2 now'],
  [' ', 'Новая задача'],
  ['x'.repeat(100), `${'x'.repeat(75)}…`],
])('the request %j gives the title %j', (request, title) => {
  expect(titleFromTask(request)).toBe(title);
});

test('copies and forks remember what they come from until somebody renames them', () => {
  const fork = derivedChatTitle({ title: 'A' }, 'fork');
  expect(fork).toEqual({ title: 'A (форк)', titleLabel: { kind: 'fork', source: 'A' } });
  const copy = derivedChatTitle(derivedChatTitle(fork, 'fork'), 'copy');
  expect(copy).toEqual({
    title: 'A (форк) (форк) (копия)',
    titleLabel: { kind: 'copy', source: 'A', sourceSuffixes: ['fork', 'fork'] },
  });
  expect(derivedChatTitle({ ...fork, title: 'B' }, 'fork').titleLabel).toEqual({
    kind: 'fork',
    source: 'B',
  });
});

test('a title that must be cut is a source of its own', () => {
  const fork = derivedChatTitle({ title: 'Long title' }, 'fork');
  expect(derivedChatTitle(fork, 'copy', 16)).toEqual({
    title: 'Long tit (копия)',
    titleLabel: { kind: 'copy', source: 'Long tit' },
  });
});

test('a chat is untitled until it has words or a label of its own', () => {
  const title = 'Новая задача';
  expect(derivedChatTitle({ title }, 'copy').titleLabel).toMatchObject({ sourceUntitled: true });
  expect(isUntitled({ title, titleLabel: { kind: 'untitled' } })).toBe(true);
  expect(isUntitled({ title, titleLabel: null })).toBe(false);
  expect(isUntitled('Новая задача 2')).toBe(false);
});
