import { expect, test } from 'vitest';
import { chat } from '../../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { PLAN_AGENT } from '../../../../domain/agent/agents.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import { MODEL } from '../../opencode/config/fixtures/config-input.ts';
import { READER } from './fixtures/own-agents.ts';
import { preparedAgent } from './fixtures/prepared-agent.ts';

const MODELS = [
  { ...MODEL, id: 'chat', reasoningEfforts: ['low', 'medium', 'high'] },
  { ...MODEL, id: 'own', reasoningEfforts: ['high'] },
  { ...MODEL, id: 'gone', available: false },
];
const AGENTS = [
  { ...READER, modelId: 'own', reasoningEffort: 'high' },
  { ...READER, id: 'helper', modelId: 'own', use: 'subagent' },
  { ...READER, id: 'old', modelId: 'gone' },
] as const;

test.each([
  ['the chat’s own', undefined, 'chat', ['verdal', 'chat', 'low']],
  ['a plan’s', PLAN_AGENT, 'chat', [PLAN_AGENT, 'chat', 'low']],
  ['those of an agent of the user’s', 'custom-reader', 'chat', ['custom-reader', 'own', 'high']],
  ['for one that only helps by now', 'custom-helper', 'chat', ['verdal', 'own', 'high']],
  ['for one that is gone', 'custom-no', 'chat', ['verdal', 'chat', 'low']],
  ['for one whose model is gone', 'custom-old', 'chat', ['custom-old', 'chat', 'low']],
  ['for a model that nobody knows', undefined, 'unknown', ['verdal', 'unknown', undefined]],
])('agent, model and effort: %s', (_, agent, modelId, expected) => {
  const { prompt } = preparedAgent(temporaryFolder(), openedStore().store, {
    models: () => MODELS,
    agents: () => AGENTS,
  });
  const settings = {
    ...DEFAULT_TASK_SETTINGS,
    modelId,
    reasoningEffort: 'low',
    ...(agent !== undefined && { agent }),
  } as const;
  const asked = prompt.promptSettings(chat('chat', { settings }));
  expect([asked.agent, asked.model.modelID, asked.variant]).toEqual(expected);
});
