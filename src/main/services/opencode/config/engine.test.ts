import { expect, test } from 'vitest';
import { STAND_IN_MODELS } from '../../../../../stand-ins/router/models.ts';
import type { ModelRequest } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import { projectModel } from '../../router/project-model.ts';
import { relayTo } from '../../router-relay/fixtures/relay.ts';
import { startTestEngine } from '../fixtures/test-engine.ts';
import { DEFAULT_SYSTEM_PROMPT } from '../prompts/default-system-prompt.ts';
import { PLAN_PROMPT } from '../prompts/plan-prompt.ts';
import { SUBAGENT_PROMPT } from '../prompts/subagent-prompt.ts';
import { buildConfig } from './build-config.ts';
import { configIssue } from './config-issue.ts';
import { configInput } from './fixtures/config-input.ts';

const EFFORTS = ['minimal', 'low', 'high'];
const CATALOGUE = STAND_IN_MODELS.map(model => ({ ...model, reasoning_efforts: EFFORTS }));
const MODELS = CATALOGUE.map(projectModel).filter(model => model !== null);
const READER: AgentProfile = {
  id: 'reader',
  name: 'Читатель',
  description: ' ',
  prompt: 'Дом: {env:HOME}',
  modelId: 'anthropic/stand-in-messages',
  reasoningEffort: 'high',
  use: 'both',
  canEdit: false,
  temperature: 0.5,
  maxSteps: 7,
};
const WRITER: AgentProfile = {
  ...READER,
  id: 'writer',
  modelId: 'no such model',
  use: 'subagent',
  canEdit: true,
  disabledTools: ['patch', 'webfetch'],
};

test('the engine knows every agent with what it may do', async () => {
  const input = { models: MODELS, systemPrompt: DEFAULT_SYSTEM_PROMPT, agents: [READER, WRITER] };
  const config = buildConfig(configInput(input));
  expect(configIssue(config)).toBeNull();
  await using engine = await startTestEngine({ config, profile: temporaryFolder() });
  const { data: agents = [] } = await engine.client.app.agents({ directory: engine.directory });
  const agent = (name: string) => agents.find(known => known.name === name);
  /** What the engine does when the agent wants to use a tool: the last rule that matches decides. */
  const actions = (name: string) =>
    Object.fromEntries(
      ['read', 'edit', 'bash', 'webfetch', 'task', 'question', 'host_*', 'docs_*'].map(tool => [
        tool,
        agent(name)?.permission.findLast(
          ({ permission, pattern }) => permission === tool && pattern === '*',
        )?.action,
      ]),
    );
  const asks = {
    read: 'ask',
    edit: 'ask',
    bash: 'ask',
    webfetch: 'ask',
    task: 'ask',
    question: 'allow',
    'host_*': 'ask',
    'docs_*': 'ask',
  };
  const onlyReads = { ...asks, edit: 'deny', task: 'deny', 'host_*': 'deny' };
  expect(actions('verdal')).toEqual(asks);
  expect(actions('general')).toEqual(asks);
  expect(actions('verdal-plan')).toEqual(onlyReads);
  expect(actions('custom-reader')).toEqual(onlyReads);
  expect(actions('custom-writer')).toEqual({ ...asks, edit: 'deny', webfetch: 'deny' });
  expect(agent('verdal')).toMatchObject({ mode: 'primary', prompt: DEFAULT_SYSTEM_PROMPT });
  expect(agent('verdal-plan')?.prompt).toBe(`${DEFAULT_SYSTEM_PROMPT}\n\n${PLAN_PROMPT}`);
  expect(agent('general')?.prompt).toBe(`${DEFAULT_SYSTEM_PROMPT}\n\n${SUBAGENT_PROMPT}`);
  expect(agent('custom-writer')).not.toHaveProperty('model');
  expect(agent('custom-reader')).toMatchObject({
    mode: 'all',
    description: 'Читатель',
    prompt: expect.stringMatching(/«Читатель»\. Ты ничего не меняешь.*\nДом: \{\u200Benv:HOME\}$/),
    model: { providerID: 'tarn', modelID: 'anthropic/stand-in-messages' },
    variant: 'high',
    temperature: 0.5,
    steps: 7,
  });
});

test('a model of either protocol is asked with the chosen effort, and with the key of the relay', async () => {
  const asked: ModelRequest[] = [];
  await using router = await startStandInRouter({
    models: CATALOGUE,
    script: request => {
      if (request.tools.length > 0) asked.push(request);
      return [{ say: 'Готово' }];
    },
  });
  const { key } = router.issueKey();
  const target = () => ({ origin: router.url, key });
  const { relay, key: routerKey } = await relayTo(router.url, { target });
  const routerOrigin = `http://127.0.0.1:${relay.port}`;
  const config = buildConfig(configInput({ models: MODELS, routerOrigin }));
  await using engine = await startTestEngine({ config, profile: temporaryFolder(), routerKey });
  const { directory } = engine;
  for (const modelID of ['openai/stand-in-large', 'anthropic/stand-in-messages']) {
    for (const variant of ['none', ...EFFORTS]) {
      const session = await engine.client.session.create({ directory, title: 'Задача' });
      const answer = await engine.client.session.prompt({
        sessionID: session.data?.id ?? '',
        directory,
        agent: 'verdal',
        model: { providerID: 'tarn', modelID },
        variant,
        parts: [{ type: 'text', text: 'Привет' }],
      });
      expect(answer.data?.parts).toContainEqual(expect.objectContaining({ text: 'Готово' }));
    }
  }
  expect(asked.map(({ protocol, effort }) => [protocol, effort])).toEqual([
    ['chat_completions', 'none'],
    ['chat_completions', 'minimal'],
    ['chat_completions', 'low'],
    ['chat_completions', 'high'],
    ['messages', null],
    ['messages', 'low'],
    ['messages', 'low'],
    ['messages', 'high'],
  ]);
});
