import { expect, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import { INITIAL_APP_STATE } from './app-state.ts';
import { AppStore } from './app-store.ts';
import { NAVIGATION_BACK_MAX, NavigationHistory } from './navigation-history.ts';

function openedWindow(chatIds: readonly string[]) {
  const store = new AppStore({ ...INITIAL_APP_STATE, chats: chatIds.map(id => chat(id)) });
  const history = new NavigationHistory(store, ({ view, chatId }) =>
    store.patch(({ ui }) => ({ activeChatId: chatId, ui: { ...ui, view } })),
  );
  history.start();
  const open = (activeChatId: string) => store.patch({ activeChatId });
  const shown = () => [store.get().activeChatId, store.get().ui.navigation];
  return { store, history, open, shown };
}

test('goes back and forward, until a new place begins another way', () => {
  const { history, open, shown } = openedWindow(['a', 'b', 'c']);
  open('a');
  open('b');
  expect(history.goBack()).toBe(true);
  expect(shown()).toEqual(['a', { back: true, forward: true }]);
  expect(history.goForward()).toBe(true);
  expect(shown()).toEqual(['b', { back: true, forward: false }]);
  history.goBack();
  open('c');
  expect(shown()).toEqual(['c', { back: true, forward: false }]);
  expect(history.goForward()).toBe(false);
});

test('passes over chats that were deleted, and says so when nothing is left', () => {
  const { store, history, open, shown } = openedWindow(['a', 'b', 'c']);
  for (const id of ['a', 'b', 'c']) open(id);
  store.patch({ chats: [chat('a'), chat('b', { deletedAt: 1 }), chat('c')] });
  history.goBack();
  expect(shown()[0]).toBe('a');
  store.patch({ chats: [] });
  expect(history.goForward()).toBe(false);
  expect(shown()).toEqual(['a', { back: true, forward: false }]);
});

test('remembers a limited number of places', () => {
  const ids = Array.from({ length: NAVIGATION_BACK_MAX + 10 }, (_, index) => `chat-${index}`);
  const { history, open } = openedWindow(ids);
  for (const id of ids) open(id);
  let steps = 0;
  while (history.goBack()) steps += 1;
  expect(steps).toBe(NAVIGATION_BACK_MAX);
});

test.each<[string, (opened: ReturnType<typeof openedWindow>) => void, boolean]>([
  ['the user stayed', () => {}, true],
  ['a setting changed', ({ store }) => store.patch({ models: [] }), true],
  ['the user opened the search', ({ store }) => patchSearch(store), false],
  [
    'the user went to another chat and back',
    ({ history, open }) => {
      open('b');
      history.goBack();
    },
    false,
  ],
  ['the application was closed', ({ history }) => history.dispose(), false],
])('a late answer asks whether it may select something: %s', (_, meanwhile, holds) => {
  const opened = openedWindow(['a', 'b']);
  opened.open('a');
  const stillThere = opened.history.claim();
  meanwhile(opened);
  expect(stillThere()).toBe(holds);
});

function patchSearch(store: AppStore): void {
  store.patch(({ ui }) => ({ ui: { ...ui, searchOpen: true } }));
}
