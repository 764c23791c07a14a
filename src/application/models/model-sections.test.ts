import { expect, test } from 'vitest';
import { freeQuota, routerModel } from '../../../test/support/agent/router-model.ts';
import type { RouterModel } from '../../domain/account/router-records.ts';
import { makeTranslator } from '../texts/translator.ts';
import { type ModelListing, modelRowTexts, modelSections } from './model-sections.ts';
import { reasoningLevels } from './reasoning.ts';

const t = makeTranslator('en');
const FREE = routerModel('qwen-free', { free: true });
const PAID = ['qwen-b', 'gpt', 'qwen-a'].map(id => routerModel(id));

test.each<[string, Partial<ModelListing>, string]>([
  ['by vendor, in the order of the catalogue', {}, 'qwen-free |  | gpt; qwen-b qwen-a'],
  [
    'with favourites in their order',
    { favouriteIds: ['qwen-free', 'gpt'] },
    'qwen-free | qwen-free gpt | qwen-b qwen-a',
  ],
  ['as far as a search finds them', { query: ' QWEN-A ' }, ' |  | qwen-a'],
  ['with a quota that is used up', { quota: freeQuota(0), query: 'free' }, 'qwen-free |  | '],
  [
    'without free ones where there is no quota',
    { quota: freeQuota(0, 0), favouriteIds: ['qwen-free'], query: 'free' },
    ' |  | ',
  ],
  ["without free ones that can't work", { models: [{ ...FREE, tools: false }] }, ' |  | '],
])('models are listed %s', (_, listing, expected) => {
  const usual = { models: [...PAID, FREE], favouriteIds: [], quota: null, query: '' };
  const { free, favourites, vendors } = modelSections({ ...usual, ...listing }, t);
  const ids = (models: readonly RouterModel[]) => models.map(({ id }) => id).join(' ');
  const groups = vendors.map(({ models }) => ids(models)).join('; ');
  expect(`${ids(free)} | ${ids(favourites)} | ${groups}`).toBe(expected);
});

test.each([
  [FREE, 100, false, '100 free tokens until Jan 15'],
  [FREE, 0, true, 'Free limit reached until Jan 15'],
  [{ ...FREE, available: false }, 100, true, 'Unavailable\n100 free tokens until Jan 15'],
  [routerModel('paid'), 0, false, 'From 0.00 ₽ input and 0.00 ₽ output per 1M tokens'],
])(
  'a row says what the model costs, or why it is refused (%#)',
  (model, left, refused, tooltip) => {
    const texts = modelRowTexts(model, freeQuota(left), t);
    expect([texts.problem !== null, texts.tooltip]).toEqual([refused, tooltip]);
  },
);

test.each([
  [['none'], [], null],
  [['low', 'high'], ['none', 'low', 'high'], 'low'],
  [['unheard-of', 'high'], ['none', 'high'], 'high'],
])('a model that reasons %j offers %j', (reasoningEfforts, efforts, reasoning) => {
  expect(reasoningLevels({ reasoningEfforts }, 'medium')).toEqual({ efforts, reasoning });
});
