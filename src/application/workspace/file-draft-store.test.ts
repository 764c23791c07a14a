import { expect, test } from 'vitest';
import { FileDraftStore } from './file-draft-store.ts';

test('a text that is as on disk is no draft, and the same draft twice is one change', () => {
  const store = new FileDraftStore();
  let changes = 0;
  store.subscribe(() => {
    changes += 1;
  });
  store.set('/a', { text: 'ab', base: 'a' });
  store.set('/a', { text: 'ab', base: 'a' });
  expect([store.paths(), changes]).toEqual([['/a'], 1]);
  store.set('/a', { text: 'a', base: 'a' });
  expect([store.has('/a'), changes]).toEqual([false, 2]);
});

test.each([
  ['nothing', undefined, undefined],
  ['more text', { text: 'abc', base: 'a' }, { text: 'abc', base: 'ab' }],
  ['the old text again', { text: 'a', base: 'a' }, { text: 'a', base: 'ab' }],
  ['a discard', null, undefined],
])('of what happens during a save, %s is kept', (_, meanwhile, left) => {
  const store = new FileDraftStore();
  const draft = { text: 'ab', base: 'a' };
  store.set('/a', draft);
  const save = store.beginSave('/a', draft);
  expect(() => store.beginSave('/a', draft)).toThrow('file-save-in-progress');
  if (meanwhile !== undefined) store.set('/a', meanwhile);
  save.saved();
  save.finish();
  expect(store.get('/a')).toEqual(left);
});

test('a save that failed leaves the draft, and the next one may begin', () => {
  const store = new FileDraftStore();
  const draft = { text: 'ab', base: 'a' };
  store.set('/a', draft);
  store.beginSave('/a', draft).finish();
  expect(store.get('/a')).toBe(draft);
  store.beginSave('/a', draft).saved();
  expect(store.has('/a')).toBe(false);
});
