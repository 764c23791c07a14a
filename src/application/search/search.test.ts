import { expect, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import { openScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import { INITIAL_APP_STATE } from '../app/app-state.ts';
import { activeState, device, peerView } from '../computers/peers.fixture.ts';
import { makeTranslator } from '../texts/translator.ts';
import { matchedRange } from './matched-range.ts';
import { rankSearchResults, type SearchFilter } from './rank-results.ts';
import { searchEntries } from './search-corpus.ts';

const hit = (chatId: string, messageId: string) =>
  ({ chatId, messageId, role: 'user', snippet: `… ${messageId} …` }) as const;

function found(
  chats: readonly ChatRecord[],
  filter: Partial<SearchFilter>,
  messageHits = [hit('said', 'm1'), hit('said', 'm2'), hit('titled', 'm3')],
) {
  const entries = searchEntries(makeTranslator('ru'), { ...INITIAL_APP_STATE, chats });
  const wanted = { query: '', scope: 'all', place: 'all', ...filter } as const;
  return finished(rankSearchResults({ entries, messageHits }, wanted));
}

function finished(ranking: ReturnType<typeof rankSearchResults>): readonly string[] {
  let step = ranking.next();
  while (!step.done) step = ranking.next();
  return step.value.map(({ id }) => id);
}

test('the better the title fits the higher a chat stands, then the newer; a message comes last, once', () => {
  const chats = [
    chat('said', { updatedAt: 9 }),
    chat('folder', { folder: '/work/отчёты', updatedAt: 8 }),
    chat('inside', { title: 'Переотчёт', updatedAt: 7 }),
    chat('word', { title: 'Мой «отчет»', updatedAt: 1 }),
    chat('newer', { title: 'Мой отчёт', updatedAt: 2 }),
    chat('titled', { title: 'Отчёт  за март' }),
    chat('gone', { title: 'Отчёт', deletedAt: 1 }),
    chat('other', { updatedAt: 9 }),
  ];
  const ids = ['titled', 'newer', 'word', 'inside', 'folder'].map(id => `chat:${id}`);
  expect(found(chats, { query: ' ОТЧЕТ', scope: 'chat' })).toEqual([...ids, 'message:said:m1']);
  expect(found(chats, { query: 'отчет', scope: 'project' })).toEqual(['project:/work/отчёты']);
  expect(found(chats, { query: 'отчет', place: 'server' })).toEqual([]);
});

test('of each kind a few are shown, more when only that kind is wanted, and the newest before anything is typed', () => {
  const chats = Array.from({ length: 300 }, (_, i) => chat(`c${i}`, { updatedAt: i }));
  expect(found(chats, {}, [])).toEqual([9, 8, 7, 6, 5, 4, 3, 2].map(i => `chat:c29${i}`));
  expect(found(chats, { query: 'c', scope: 'chat' }, [])).toHaveLength(50);
});

test('a chat on a server that was taken away is not found on this computer', () => {
  const executionTarget = { kind: 'remote', connectionId: 'gone', directory: '/work' } as const;
  const chats = [chat('far', { settings: { ...DEFAULT_TASK_SETTINGS, executionTarget } })];
  expect(found(chats, { place: 'local' }, [])).toEqual([]);
  expect(found(chats, { place: 'gone' }, [])).toEqual(['chat:far']);
});

test('chats of other computers are found among those of this one, also by what was said there', () => {
  const there = (id: string, title: string, project: string | null = null) =>
    ({ id, title, status: 'idle', updatedAt: 5, project, waiting: 0 }) as const;
  const chats = [there('same', 'Plan'), there('said', 'Talk'), there('work', 'Talk', 'Plans')];
  const state = {
    ...INITIAL_APP_STATE,
    chats: [chat('same', { title: 'Plan B' })],
    peers: {
      ...INITIAL_APP_STATE.peers,
      state: activeState(device('desk')),
      views: { desk: peerView('desk', { chats }) },
    },
  };
  const entries = searchEntries(makeTranslator('en'), state);
  const messageHits = [{ ...hit('said', 'm1'), deviceId: 'desk' }, hit('said', 'm2')];
  const ids = (place: string) =>
    finished(rankSearchResults({ entries, messageHits }, { query: 'plan', scope: 'all', place }));
  const theirs = ['peer:desk:same', 'peer:desk:work', 'message:desk:said:m1'];
  expect(ids('computer:desk')).toEqual(theirs);
  expect(ids('all')).toEqual([theirs[0], 'chat:same', ...theirs.slice(1)]);
});

test.each([
  ['Мой  Отчёт', 'й отчет', [2, 10]],
  ['  a\n b', 'a b', [2, 6]],
  ['İstanbul plan', 'plan', [9, 13]],
  ['plan', 'x', null],
  ['plan', ' ', null],
])('in %j the match of %j is marked as it is written', (text, query, range) => {
  expect(matchedRange(text, query)).toEqual(range);
});

test('only the newest search counts, and a jump to the same message is a new one', async () => {
  const { app, hold, argumentsOf } = await openScriptedWindow();
  const answerFirst = hold('agent.search');
  const first = app.search.searchMessages('ab');
  hold('agent.search')([hit('c', 'abc')]);
  await app.search.searchMessages(' abc ');
  answerFirst(new Error('overtaken'));
  await first;
  const { messageHits, ui } = app.store.get();
  expect([messageHits, ui.toast]).toEqual([[hit('c', 'abc')], null]);
  expect(argumentsOf('agent.search')).toEqual([['ab'], ['abc']]);

  await app.search.searchMessages('  ');
  expect(app.store.get().messageHits).toEqual([]);
  for (const seq of [1, 2]) {
    app.search.jumpToMessage('c', 'm');
    expect(app.store.get().ui.searchJump).toEqual({ chatId: 'c', messageId: 'm', seq });
  }
});
