import { expect, test, vi } from 'vitest';
import type { ModelAnswer } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { startTestAgent } from '../../../../../test/support/agent/test-agent.ts';
import { disposableFolder } from '../../../../../test/support/disposable-folder.ts';

const TOO_LONG: ModelAnswer = [{ refuse: 413, message: 'Too large' }];
const STEP: ModelAnswer = [{ call: 'todowrite', with: { todos: [] } }];

test('a turn that only compacts fails as too long, and one that works in between goes on', async () => {
  let answers: readonly ModelAnswer[] = [];
  let asked: string[] = [];
  let refused = 0;
  await using router = await startStandInRouter({
    async script({ tools, messages }) {
      if (tools.length === 0) {
        // The engine must not run ahead of what the service has heard of it.
        await vi.waitUntil(() => compactions() >= refused);
        return [{ say: 'Summary' }];
      }
      const answer = answers[asked.length] ?? TOO_LONG;
      asked.push(messages.at(-1)?.text ?? '');
      if (answer === TOO_LONG) refused += 1;
      return answer;
    },
  });
  using profile = disposableFolder();
  await using agent = await startTestAgent({ router, profile: profile.path });
  const { id } = agent.newChat({ approvals: 'auto' });
  const compactions = () =>
    agent.store.listMessages(id).filter(message => 'compaction' in message).length;

  await agent.service.send(id, 'Never fits');
  const failed = await agent.reached(id, 'done', 'error', 'stopped');
  expect(agent.store.getChat(id)?.status).toBe('error');
  expect(failed.at(-1)).toMatchObject({ status: 'error', error: 'agent-context-overflow' });
  expect(asked).toHaveLength(4);

  asked = [];
  answers = [STEP, TOO_LONG, TOO_LONG, TOO_LONG, STEP, TOO_LONG, TOO_LONG, [{ say: 'Done' }]];
  await agent.service.send(id, 'Go on');
  const feed = await agent.reached(id, 'done', 'error', 'stopped');
  expect(asked[0]).toContain('Go on');
  expect(feed.at(-1)).toMatchObject({ status: 'done', parts: [{ markdown: 'Done' }] });
  expect(feed).toContainEqual(failed.at(-1));
});
