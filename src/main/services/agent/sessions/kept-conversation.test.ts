import { rmSync } from 'node:fs';
import { expect, test } from 'vitest';
import { taskScript } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { summary } from '../../../../../test/support/agent/followed-chat.ts';
import { startTestAgent } from '../../../../../test/support/agent/test-agent.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { engineHome } from '../../opencode/engine-home.ts';

const QUESTION = {
  call: 'question',
  with: { questions: [{ question: 'Which?', header: 'Which', options: [] }] },
};

test('nothing that was said is lost when the application ends, forks, or its engine forgets', async () => {
  const profile = temporaryFolder();
  await using router = await startStandInRouter({
    script: taskScript([
      [{ say: 'Before' }, QUESTION],
      [{ say: 'after' }],
      ...['Two', 'Of the fork', 'Three'].map(say => [{ say }]),
    ]),
  });
  const said = ['user: One', 'done: Before, question, after'];
  let id = '';
  {
    await using agent = await startTestAgent({ router, profile });
    ({ id } = agent.newChat());
    await agent.service.send(id, 'One');
    const feed = await agent.reached(id, 'awaiting');
    const parts = feed.flatMap(message => (message.role === 'assistant' ? message.parts : []));
    await agent.service.answerQuestion(id, parts.at(-1)?.id ?? '', [['This']]);
    expect((await agent.reached(id, 'done')).map(summary)).toEqual(said);
  }
  {
    await using agent = await startTestAgent({ router, profile });
    await agent.service.send(id, 'Two');
    said.push('user: Two', 'done: Two');
    const feed = await agent.reached(id, 'done');
    expect(feed.map(summary)).toEqual(said);
    const fork = agent.service.fork(id, feed[1]?.id ?? '');
    await agent.service.send(fork.id, 'Fork');
    const forked = await agent.reached(fork.id, 'done');
    expect(forked.map(summary)).toEqual([...said.slice(0, 2), 'user: Fork', 'done: Of the fork']);
    const costs = forked.map(message => (message.role === 'assistant' ? message.usage?.cost : 0));
    expect(costs).toEqual([0, 0, 0, expect.any(Number)]);
    expect(agent.service.context.chat(fork.id)?.cost).toBe(costs.at(-1));
  }
  rmSync(engineHome(profile).dataHome, { recursive: true });
  await using agent = await startTestAgent({ router, profile });
  await agent.service.send(id, 'Three');
  said.push('user: Three', 'done: Three');
  expect((await agent.reached(id, 'done')).map(summary)).toEqual(said);
});
