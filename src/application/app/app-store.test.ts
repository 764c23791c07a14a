import { expect, test, vi } from 'vitest';
import { INITIAL_APP_STATE } from './app-state.ts';
import { AppStore } from './app-store.ts';

function watchedStore() {
  const store = new AppStore(INITIAL_APP_STATE);
  const published = { times: 0 };
  store.subscribe(() => {
    published.times += 1;
  });
  return { store, published };
}

test('publishes only what is new', () => {
  const { store, published } = watchedStore();
  const { ui, chats } = store.get();
  store.patch({});
  store.patch({ ui, chats });
  expect(published.times).toBe(0);
  store.patch({ ui: { ...ui } });
  expect(published.times).toBe(1);
});

test('lays projections over each other, and leaves no trace of one that is rolled back', () => {
  const { store } = watchedStore();
  const first = store.project(() => ({ activeChatId: 'a' }));
  const second = store.project(state => ({ activeChatId: `${state.activeChatId}b` }));
  expect(store.get().activeChatId).toBe('ab');
  expect(store.getAuthoritative()).toBe(INITIAL_APP_STATE);
  first.rollback();
  first.commit();
  expect(store.get().activeChatId).toBe('nullb');
  second.rollback();
  expect(store.get()).toBe(INITIAL_APP_STATE);
});

test('commits a change as the state is by then, not as it was shown', () => {
  const { store } = watchedStore();
  const favourite = store.projectOn(
    state => state.settings,
    settings => ({
      settings: { ...settings, favouriteModels: [...settings.favouriteModels, 'new'] },
    }),
  );
  const other = store.project(() => ({ activeChatId: 'only expected' }));
  store.patch(({ settings }) => ({ settings: { ...settings, favouriteModels: ['meanwhile'] } }));
  expect(store.get().settings.favouriteModels).toEqual(['meanwhile', 'new']);
  favourite.commit();
  expect(store.getAuthoritative().settings.favouriteModels).toEqual(['meanwhile', 'new']);
  expect(store.getAuthoritative().activeChatId).toBeNull();
  other.rollback();
});

test('stays usable after a projection that cannot be applied', () => {
  const { store } = watchedStore();
  const fail = () => {
    throw new Error('no such chat');
  };
  expect(() => store.project(fail)).toThrow('no such chat');
  store.patch({ activeChatId: 'a' });
  expect(store.get().activeChatId).toBe('a');

  const logged = vi.spyOn(console, 'error').mockReturnValue();
  const handle = store.project(({ activeChatId }) => (activeChatId === 'a' ? {} : fail()));
  store.patch({ activeChatId: 'b' });
  expect(store.get().activeChatId).toBe('b');
  handle.commit();
  expect(logged).toHaveBeenCalledTimes(2);
  logged.mockRestore();
});

test('keeps its last snapshot when it is disposed, and takes no more changes', () => {
  const { store } = watchedStore();
  const handle = store.project(() => ({ activeChatId: 'expected' }));
  store.patch({ models: [], activeChatId: 'a' });
  store.dispose();
  handle.commit();
  store.project(() => ({ activeChatId: 'late' })).commit();
  store.patch({ activeChatId: 'late' });
  expect(store.get().activeChatId).toBe('a');
});
