import { expect, test } from 'vitest';
import { routerModel } from '../../../test/support/agent/router-model.ts';
import type { RouterModel } from '../account/router-records.ts';
import {
  filterModels,
  freeQuotaFraction,
  freeQuotaLevel,
  implicitDefaultModel,
  orderFavouriteModels,
  paidTwinOf,
  serverModelChoice,
  shortModelName,
} from './model-choice.ts';

test.each([
  [0, 0, 'out', 0],
  [100, 0, 'out', 0],
  [100, 9, 'low', 0.09],
  [100, 10, 'ok', 0.1],
  [100, 200, 'ok', 1],
])('a quota of %i with %i left is %s', (limit, remaining, level, fraction) => {
  expect(freeQuotaLevel({ limit, remaining })).toBe(level);
  expect(freeQuotaFraction({ limit, remaining })).toBe(fraction);
});

test('a task on a server takes the chosen model, else the one that fits best', () => {
  const offered = (info: RouterModel) => ({ providerId: 'tarn', modelId: info.id, name: '', info });
  const free = offered(routerModel('free', { free: true }));
  const paid = offered(routerModel('paid'));
  const standard = offered(routerModel('standard', { default: true }));
  const unusable = offered(routerModel('mute', { tools: false }));
  const all = [unusable, free, paid, standard];
  expect(serverModelChoice(all, 'tarn/paid')).toBe('tarn/paid');
  expect(serverModelChoice(all, 'mute')).toBe('tarn/standard');
  expect(serverModelChoice([free, paid], '')).toBe('tarn/paid');
  expect(serverModelChoice([free], '')).toBe('tarn/free');
  expect(serverModelChoice([{ ...paid, providerId: 'other' }], 'paid')).toBeUndefined();
});

test('a task that names no model gets the one that can be used for longest', () => {
  const free = routerModel('free', { free: true, default: true });
  const [paid, kimi] = [routerModel('paid'), routerModel('kimi-k3')];
  const choice = (models: readonly RouterModel[], remaining?: number) =>
    implicitDefaultModel(models, remaining === undefined ? null : { limit: 10, remaining })?.id;
  expect(choice([kimi, paid, free])).toBe('free');
  expect(choice([free, paid, kimi], 0)).toBe('kimi-k3');
  expect(choice([free, paid, routerModel('kimi-k3', { available: false })], 0)).toBe('paid');
  expect(choice([free], 0)).toBe('free');
  expect(choice([routerModel('mute', { tools: false, default: true })])).toBeUndefined();
});

test('a free model has a paid twin only where that is offered and costs something', () => {
  const copy = routerModel('copy', { free: true, freeOf: 'twin' });
  expect(paidTwinOf([copy, routerModel('twin')], copy)?.id).toBe('twin');
  expect(paidTwinOf([routerModel('twin', { free: true })], copy)).toBeNull();
});

test('models are found by vendor too, and favourites come first under either name', () => {
  const models = [routerModel('a'), routerModel('tarn/b'), routerModel('c', { vendor: 'Other' })];
  expect(filterModels(models, ' other ').map(({ id }) => id)).toEqual(['c']);
  expect(orderFavouriteModels(models, ['c', 'b']).map(({ id }) => id)).toEqual([
    'c',
    'tarn/b',
    'a',
  ]);
});

test('names are shown without their vendor', () => {
  expect(shortModelName('Anthropic: Claude Opus 4')).toBe('Opus 4');
  expect(shortModelName('A name that has its colon late: 4')).toBe(
    'A name that has its colon late: 4',
  );
});
