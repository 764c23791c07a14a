import { expect, test } from 'vitest';
import { playerOf, taskScript } from '../../../../../stand-ins/router/script.ts';
import { askingAgent } from '../../../../../test/support/agent/asking-agent.ts';

const options = ['Red', 'Blue'].map(label => ({ label, description: '' }));
const ask = (...questions: readonly string[]) => ({
  call: 'question',
  with: { questions: questions.map(question => ({ question, header: 'Pick', options })) },
});

test('the agent hears every answer, and that there is none', async () => {
  const results: (string | undefined)[] = [];
  const play = playerOf(taskScript([[ask('Roof?', 'Wall?')], [ask('Door?')], [{ say: 'Done' }]]));
  const agent = await askingAgent(request => {
    if (request.tools.length > 0) results.push(request.messages.at(-1)?.text);
    return play(request);
  });
  const { service, id } = agent;
  await service.send(id, 'Go');
  const [card] = await agent.asked(1);
  const partId = card?.id ?? '';
  await expect(service.answerQuestion(id, partId, [['Red']])).rejects.toThrow(
    'question-answers-count-mismatch',
  );
  expect(await agent.asked(1)).toHaveLength(1);
  const answered = [['Red'], ['Something else']];
  await Promise.all([
    service.answerQuestion(id, partId, answered),
    service.answerQuestion(id, partId, [['Blue'], ['Blue']]),
  ]);
  const [next] = await agent.asked(1);
  expect(results.at(-1)).toMatch(/Red.*Something else/s);
  expect(results.at(-1)).not.toContain('Blue');
  await service.dismissQuestion(id, next?.id ?? '');
  expect(await agent.outcome()).toContain('Done');
  expect(agent.cards()).toMatchObject([
    { answers: answered, answeredBy: { kind: 'user' } },
    { answers: null, dismissed: true },
  ]);
});

test('an answer that no engine hears fails, and is not shown as given', async () => {
  const agent = await askingAgent(taskScript([[ask('Roof?')]]));
  const { service, id } = agent;
  await service.send(id, 'Go');
  const [card] = await agent.asked(1);
  await service.resetEnvironment();
  await expect(service.answerQuestion(id, card?.id ?? '', [['Red']])).rejects.toThrow(
    'question-no-longer-open',
  );
  expect(agent.cards()).toMatchObject([{ answers: null, expired: true }]);
});
