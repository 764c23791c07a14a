import { expect, test } from 'vitest';
import { decisionModel } from './decision-model.ts';
import type { RouterModel } from './router-records.ts';
import { DEFAULT_TASK_SETTINGS } from './task-settings.ts';

const model = (id: string, reasoningEfforts: readonly string[]): RouterModel => ({
  id,
  name: id,
  vendor: 'maker',
  description: '',
  contextLength: 1,
  maxOutputTokens: 1,
  pricing: { prompt: '0', completion: '0' },
  tools: true,
  images: false,
  reasoningEfforts,
  available: true,
});

const MODELS = [model('usual', ['low', 'medium', 'high']), model('plain', [])];
const OPEN = { modelId: null, reasoningEffort: null };
const SERVER = { kind: 'remote', connectionId: 'c', directory: '/srv' } as const;

test.each([
  ['nothing', OPEN, {}, 'usual', 'medium'],
  ['the chat', OPEN, { modelId: 'usual', reasoningEffort: 'high' }, 'usual', 'high'],
  ['the agent', { modelId: 'usual', reasoningEffort: 'low' }, { modelId: 'plain' }, 'usual', 'low'],
  ['a chat on a server', OPEN, { modelId: 'tarn/plain', executionTarget: SERVER }, 'plain', null],
  ['an agent with a model that is gone', { modelId: 'gone' }, {}, 'gone', null],
] as const)('the model is chosen by %s', (_, agent, chat, modelId, reasoningEffort) => {
  const settings = { ...DEFAULT_TASK_SETTINGS, ...chat };
  expect(decisionModel(agent, settings, MODELS)).toEqual({ modelId, reasoningEffort });
});
