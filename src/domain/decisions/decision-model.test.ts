import { expect, test } from 'vitest';
import { routerModel } from '../../../test/support/agent/router-model.ts';
import { DEFAULT_TASK_SETTINGS } from '../tasks/task-settings.ts';
import { decisionModel } from './decision-model.ts';

const MODELS = [
  routerModel('usual', { reasoningEfforts: ['low', 'medium', 'high'] }),
  routerModel('plain'),
];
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
