import { expect, test } from 'vitest';
import { FileDraftStore } from '../workspace/file-draft-store.ts';
import { awaitSerialSaves, saveSerially } from './serial-saves.ts';

test('a text is saved once however often that is asked, and before the next one', async () => {
  const store = new FileDraftStore();
  const saved: string[] = [];
  const first = Promise.withResolvers<boolean>();
  const save = async (text: string) => {
    saved.push(text);
    return saved.length === 1 ? first.promise : true;
  };
  store.set('a', { text: 'one', base: '' });
  const saves = [saveSerially(store, 'a', 'one', save), saveSerially(store, 'a', 'one', save)];
  await Promise.resolve();
  store.set('a', { text: 'two', base: '' });
  saves.push(saveSerially(store, 'a', 'two', save));
  const all = awaitSerialSaves(store, 'a');
  first.resolve(true);
  expect(await Promise.all(saves)).toEqual([true, true, true]);
  expect(await all).toBe(true);
  expect(saved).toEqual(['one', 'two']);
  expect(store.has('a')).toBe(false);
});

test('an edit that was dropped is not saved, and one that failed stays', async () => {
  const store = new FileDraftStore();
  store.set('a', { text: 'one', base: '' });
  expect(await saveSerially(store, 'a', 'other', async () => true)).toBe(false);
  expect(await saveSerially(store, 'a', 'one', async () => false)).toBe(false);
  expect(store.get('a')).toEqual({ text: 'one', base: '' });
});
