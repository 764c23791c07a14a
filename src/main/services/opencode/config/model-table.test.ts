import { expect, test } from 'vitest';
import { MODEL } from './fixtures/config-input.ts';
import { buildTarnModelCatalog } from './model-table.ts';

test('the engine gets only models that can do a task, with prices for a million tokens', () => {
  const table = buildTarnModelCatalog([
    { ...MODEL, id: 'talks', tools: false },
    MODEL,
    { ...MODEL, id: 'gone', available: false },
  ]);
  expect(Object.keys(table)).toEqual([MODEL.id]);
  expect(table[MODEL.id]).toMatchObject({
    cost: { input: 2.5, output: 0.123457 },
    limit: { context: 100_000, output: 8000 },
  });
});

const EFFORTS = ['minimal', 'low', 'max', 'unheard-of'];
test.each([
  [
    'chat_completions',
    {
      none: { reasoningEffort: 'none' },
      minimal: { reasoningEffort: 'minimal' },
      low: { reasoningEffort: 'low' },
      max: { reasoningEffort: 'max' },
      'unheard-of': { reasoningEffort: 'unheard-of' },
    },
    { reasoningEffort: 'low' },
  ],
  [
    'messages',
    {
      none: { thinking: { type: 'disabled' } },
      minimal: { effort: 'low' },
      low: { effort: 'low' },
      max: { effort: 'max' },
      'unheard-of': {},
    },
    { effort: 'low' },
  ],
] as const)(
  'a model of %s is asked for each effort in its own words',
  (protocol, variants, low) => {
    const model = { ...MODEL, protocols: [protocol], reasoningEfforts: EFFORTS };
    expect(buildTarnModelCatalog([model])[MODEL.id]).toMatchObject({ options: {}, variants });
    const fixed = buildTarnModelCatalog([model, { ...model, id: 'other' }], 'low', false, MODEL.id);
    expect([fixed[MODEL.id]?.options, fixed.other?.options]).toEqual([low, {}]);
    expect(fixed[MODEL.id]).not.toHaveProperty('variants');
  },
);
