import { expect, test } from 'vitest';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { OptimisticResource } from './optimistic-resource.ts';

/** A list behind a host that answers when the test says so. */
function openList(stored: readonly string[] = ['a']) {
  const host = { stored, loads: [] as PromiseWithResolvers<readonly string[]>[] };
  const shown: string[] = [];
  const resource = new OptimisticResource<readonly string[]>(
    () => {
      const load = Promise.withResolvers<readonly string[]>();
      host.loads.push(load);
      return load.promise;
    },
    ({ value, error, loading }) =>
      shown.push(
        [value?.join('') ?? '-', error && 'failed', loading && '…'].filter(Boolean).join(' '),
      ),
  );
  const add = (item: string) => (list: readonly string[]) => [...list, item];
  return { resource, host, shown, add };
}

async function loaded() {
  const list = openList();
  const first = list.resource.refresh();
  list.host.loads[0]?.resolve(['a']);
  await first;
  return list;
}

test('changes are shown at once and made one after another; only the one that fails is taken back', async () => {
  const { resource, host, shown, add } = await loaded();
  const order: string[] = [];
  const b = Promise.withResolvers<void>();
  const first = resource.mutate(add('b'), () => b.promise);
  const second = resource.mutate(add('c'), async () => order.push('c'));
  expect(shown.at(-1)).toBe('abc');
  await Promise.resolve();
  expect(order).toEqual([]);
  b.reject(new Error('no'));
  await expect(first).rejects.toThrow('no');
  expect(shown.at(-1)).toBe('ac …');
  await expect.poll(() => host.loads).toHaveLength(2);
  host.loads[1]?.resolve(['a', 'C']);
  await second;
  expect(shown.at(-1)).toBe('aC');
});

test('what was loaded before a change began is too old to be shown after it', async () => {
  const { resource, host, shown, add } = await loaded();
  const early = resource.refresh();
  const change = resource.mutate(add('b'), async () => true);
  host.loads[1]?.resolve(['old']);
  expect(await early).toEqual(['old']);
  await expect.poll(() => host.loads).toHaveLength(3);
  host.loads[2]?.reject(new Error('away'));
  await change;
  expect(shown.at(-1)).toBe('ab failed');
});

test.each([
  ['was not done', 'a', async () => false],
  ['may have been made', 'ab', () => Promise.reject(new VerdalError('x-outcome-unknown'))],
])('a change that %s leaves "%s"', async (_, left, run) => {
  const { resource, host, shown, add } = await loaded();
  await resource.mutate<unknown>(add('b'), run).catch(() => {});
  expect(shown.at(-1)).toBe(left);
  expect(host.loads).toHaveLength(1);
});

test('a screen that is gone hears nothing more, and begins nothing', async () => {
  const { resource, shown, add } = await loaded();
  const first = resource.mutate(add('b'), async () => true);
  const heard = shown.length;
  resource.dispose();
  await expect(first).rejects.toThrow('operation-cancelled');
  await expect(resource.mutate(add('c'), async () => true)).rejects.toThrow('operation-cancelled');
  expect(shown).toHaveLength(heard);
});
