import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { answer, chat, question } from '../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { searchAllChats, searchNewestChats } from './search-queries.ts';
import { Store } from './store.ts';

test.each([
  ['in any case', 'Привет, мир', 'ПРИВЕТ', true],
  ['in any language', "İSTANBUL'da", 'İstanbul', true],
  ['over the end of a line', 'one\n  two', 'one two', true],
  ['with a percent sign', 'about 50% of it', '50%', true],
  ['not with a percent sign that is not there', 'about 500', '50%', false],
  ['not with an underscore that is not there', 'snake-case', 'snake_case', false],
  ['with a backslash', 'C:\\Users', 'c:\\u', true],
  ['not without words', 'anything', '', false],
])('messages are found %s', (_, text, query, found) => {
  const { store } = openedStore();
  store.putChat(chat('chat'), null);
  store.putMessage('chat', question('a', text));
  expect(store.searchMessages(query)).toHaveLength(found ? 1 : 0);
});

test('an answer is found by what it says now, not by what the agent thought', () => {
  const { store } = openedStore();
  store.putChat(chat('chat'), null);
  const thinking = {
    ...answer('a', ''),
    parts: [{ type: 'reasoning', id: 'r', markdown: 'Thought' }] as const,
  };
  const recap = {
    type: 'recap',
    id: 'c',
    recap: 'In short: DONE',
    ask: null,
    actions: [],
  } as const;
  store.putMessage('chat', thinking);
  expect(store.searchMessages('thought')).toEqual([]);
  store.putMessage('chat', { ...thinking, parts: [...thinking.parts, recap] });
  expect(store.searchMessages('Done')).toEqual([
    { chatId: 'chat', messageId: 'a', role: 'assistant', snippet: 'in short: done' },
  ]);
  store.putMessage('chat', thinking);
  expect(store.searchMessages('done')).toEqual([]);
});

test('both ways to search find what reading every message in order would', () => {
  const { store, database } = openedStore();
  const words = ['tea', 'milk'];
  const chats = Array.from({ length: 150 }, (_, number) => ({
    record: chat(`chat ${number}`, {
      updatedAt: below(20),
      archivedAt: below(4) === 0 ? 1 : null,
      deletedAt: below(4) === 0 ? 1 : null,
      revertedFrom: [null, '3', '30', 'unknown'][below(4)] ?? null,
    }),
    messages: Array.from({ length: below(12) ** 2 }, (_, index) =>
      question(String(index), words[below(20)] ?? ''),
    ),
  }));
  store.atomic(() => {
    for (const { record, messages } of chats) {
      store.putChat(record, null);
      store.replaceMessages(record.id, messages);
    }
  });

  const searched = chats
    .toReversed()
    .filter(({ record }) => !record.archivedAt && !record.deletedAt)
    .toSorted((a, b) => b.record.updatedAt - a.record.updatedAt)
    .map(({ record, messages }) => {
      const hidden = messages.findIndex(({ id }) => id === record.revertedFrom);
      return { record, messages: hidden < 0 ? messages : messages.slice(0, hidden) };
    });
  const prepare = (sql: string) => database.prepare(sql);
  for (const word of [...words, 'coffee']) {
    const expected = searched
      .flatMap(({ record, messages }) =>
        messages
          .filter(({ text }) => text === word)
          .slice(0, 5)
          .map(({ id }) => ({ chat_id: record.id, id, role: 'user', text: word })),
      )
      .slice(0, 50);
    expect(searchAllChats(prepare, `%${word}%`)).toEqual(expected);
    expect(searchNewestChats(prepare, `%${word}%`, Number.POSITIVE_INFINITY)).toEqual(expected);
  }
  expect(searchNewestChats(prepare, '%coffee%', 100)).toBeUndefined();
});

test('messages of an older build are made searchable, but for those that cannot be read', () => {
  const folder = temporaryFolder();
  const file = join(folder, 'verdal.sqlite');
  const older = new Store(folder);
  older.putChat(chat('chat'), null);
  for (const id of ['first', 'second', 'third']) older.putMessage('chat', question(id, id));
  older.close();
  execute(
    file,
    `DELETE FROM messages_search; DELETE FROM settings;
    UPDATE messages SET doc = '{"id":' || doc WHERE id = 'second';
    CREATE TRIGGER full BEFORE INSERT ON messages_search BEGIN SELECT RAISE(ABORT, 'full'); END`,
  );
  expect(() => new Store(folder)).toThrow('full');
  // SQLite removes it with the last connection.
  expect(existsSync(`${file}-wal`)).toBe(false);

  execute(file, 'DROP TRIGGER full');
  const store = new Store(folder);
  expect(['first', 'second', 'third'].flatMap(text => store.searchMessages(text))).toHaveLength(2);
  store.close();
});

function execute(file: string, sql: string): void {
  using database = new DatabaseSync(file);
  database.exec(sql);
}

function below(limit: number): number {
  return Math.floor(Math.random() * limit);
}
