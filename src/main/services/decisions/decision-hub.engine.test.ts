import { expect, onTestFinished, test } from 'vitest';
import { agentProfile } from '../../../../test/support/agent/agent-profile.ts';
import { askingAgent } from '../../../../test/support/agent/asking-agent.ts';
import { decisionModel } from '../../../domain/decisions/decision-model.ts';
import { DecisionHub } from './decision-hub.ts';

const QUESTION = {
  header: 'Files',
  question: 'There are two copies. Which one stays?',
  options: [
    { label: 'Old', description: '' },
    { label: 'New (recommended)', description: '' },
  ],
};

test('a task goes on with the answer that an agent of the user gave by a rule', async () => {
  const { service, store, id, outcome } = await askingAgent(({ tools, messages }) => {
    const last = messages.at(-1);
    if (tools.length === 0) return [{ say: 'Title' }];
    if (last?.role !== 'tool') return [{ call: 'question', with: { questions: [QUESTION] } }];
    return [{ say: last.text.includes('New (recommended)') ? 'Kept the new one' : last.text }];
  });
  const hub = new DecisionHub({
    store,
    messages: chatId => store.listMessages(chatId),
    answer: (...answer) => service.answerQuestion(...answer),
    agents: () => [agentProfile('lead', 'Lead')],
    rules: () => ({ '': 'lead' }),
    assertDelegation() {},
    modelFor: (agent, chatId) => decisionModel(agent, store.getChat(chatId)?.settings, []),
    complete: async () => '{"answers": [["new"]], "confidence": 0.9, "reason": "It is newer"}',
    emit() {},
    log() {},
  });
  onTestFinished(() => hub.dispose());
  hub.onAgentEvent({ type: 'chats.reset', chats: store.listChats() });
  service.context.events.subscribe(event => hub.onAgentEvent(event));

  await service.send(id, 'Clean up');
  expect(await outcome()).toEqual(['Kept the new one']);
  expect(store.listDecisions(0, 9)).toMatchObject([
    {
      title: 'Files',
      answer: ['New (recommended)'],
      by: { agentId: 'lead' },
      reason: 'It is newer',
    },
  ]);
  expect(hub.snapshot().open).toEqual([]);
});
