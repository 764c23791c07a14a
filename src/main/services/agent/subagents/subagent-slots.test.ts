import { expect, test } from 'vitest';
import { SubagentSlots } from './subagent-slots.ts';

const item = (id: string) => ({ id });

test('subagents beyond the limit start in the order in which they came', () => {
  const slots = new SubagentSlots();
  const ask = (key: string, limit: number) => slots.request(key, item(`of ${key}`), limit);
  expect(['a', 'b', 'c', 'd', 'c', 'a'].map(key => ask(key, 2))).toEqual([
    ...[true, true, false, false],
    // Asking again changes nothing.
    ...[false, true],
  ]);
  slots.drop('of c');
  expect(slots.finish('a', 2)).toEqual([item('of d')]);
  expect([ask('d', 1), slots.waits('of c')]).toEqual([true, false]);
  expect(ask('e', 1)).toBe(false);
  // A raised limit lets nobody past those who wait.
  expect(ask('f', 4)).toBe(false);
  expect(slots.admit(4)).toEqual([item('of e'), item('of f')]);
  expect(slots.admit(1)).toEqual([]);
  slots.clear();
  expect(ask('g', 1)).toBe(true);
});
