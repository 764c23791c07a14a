import { expect, test } from 'vitest';
import { playerOf, taskScript } from '../../../../../stand-ins/router/script.ts';
import { askingAgent, shell } from '../../../../../test/support/agent/asking-agent.ts';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { listRuntimeRequests } from '../../opencode/runtime/runtime-requests.ts';

test('an answer for the whole chat is asked for once', async () => {
  const agent = await askingAgent(
    taskScript([[shell('echo one')], [shell('echo one')], [shell('echo two')], [{ say: 'Done' }]]),
  );
  const { service, id } = agent;
  await service.send(id, 'Go');
  const [first] = await agent.asked(1);
  expect(first).toMatchObject({ detail: 'echo one', action: 'permission-action-run-command' });
  await service.answerPermission(id, first?.id ?? '', 'chat', '');
  const [second] = await agent.asked(1);
  expect(second).toMatchObject({ detail: 'echo two' });
  expect(service.context.chat(id)?.status).toBe('awaiting');
  await service.answerPermission(id, second?.id ?? '', 'reject', 'Not now');
  expect(await agent.outcome()).toEqual([
    'shell completed',
    'shell completed',
    'shell error',
    'Done',
  ]);
  expect(agent.cards()).toMatchObject([
    { decision: 'chat' },
    { decision: 'reject', note: 'Not now' },
  ]);
});

test('what the rules forbid stops neither the steps beside it nor the task', async () => {
  const agent = await askingAgent(
    taskScript([
      [shell('sudo ls'), shell('echo asked'), shell('echo allowed'), shell('sudo id')],
      [{ say: 'Done' }],
    ]),
    { permissionRules: [{ tool: 'bash', pattern: 'echo allowed', action: 'allow' }] },
  );
  const { service, id } = agent;
  await service.send(id, 'Go');
  const [card] = await agent.asked(1);
  expect(card).toMatchObject({ detail: 'echo asked' });
  await service.answerPermission(id, card?.id ?? '', 'once', '');
  expect(await agent.outcome()).toEqual([
    'shell error',
    'shell completed',
    'shell completed',
    'shell error',
    'Done',
  ]);
  expect(agent.cards()).toHaveLength(1);
});

test('the user may refuse one of several steps, and say why', async () => {
  const heard: string[] = [];
  const play = playerOf(
    taskScript([[shell('echo one'), shell('echo two'), shell('echo three')], [{ say: 'Done' }]]),
  );
  const agent = await askingAgent(request => {
    heard.push(...request.messages.map(({ text }) => text));
    return play(request);
  });
  const { service, id } = agent;
  await service.send(id, 'Go');
  const cards = await agent.asked(3);
  const answer = (command: string, decision: 'once' | 'reject', note: string) => {
    const card = cards.find(part => part.type === 'permission' && part.detail === command);
    return service.answerPermission(id, card?.id ?? '', decision, note);
  };
  await answer('echo one', 'reject', 'One is taken');
  expect(await agent.asked(2)).toHaveLength(2);
  await answer('echo two', 'once', '');
  await answer('echo three', 'reject', 'Three, too');
  expect(await agent.outcome()).toEqual(['shell error', 'shell completed', 'shell error', 'Done']);
  expect(heard.join()).toMatch(/One is taken\nThree, too/);
});

test('new settings answer an open card, whatever the user says', async () => {
  const agent = await askingAgent(
    taskScript([[shell('echo one')], [shell('echo two')], [{ say: 'Done' }]]),
  );
  const { service, id } = agent;
  await service.send(id, 'Go');
  await agent.asked(1);
  agent.change({ approvals: 'auto' });
  await service.approvals.refreshPermissions(id);
  await expect.poll(() => service.context.chat(id)?.status).not.toBe('awaiting');
  agent.change({ approvals: 'always' });
  const [card] = await agent.asked(1);
  agent.change({ permissionRules: [{ tool: 'bash', pattern: '*', action: 'deny' }] });
  await service.answerPermission(id, card?.id ?? '', 'once', '');
  expect(await agent.outcome()).toEqual(['shell completed', 'shell error', 'Done']);
  expect(agent.cards()).toMatchObject([
    { decision: 'once' },
    { decision: 'reject', noteLabel: 'policyDenied' },
  ]);
});

test('a stopped turn waits for no answer any more, and the next one is its own', async () => {
  const question = {
    question: 'Which?',
    header: 'Pick',
    options: [{ label: 'A', description: '' }],
  };
  const agent = await askingAgent(
    taskScript([
      [
        shell('echo one'),
        shell('echo two'),
        // Its request keeps the engine from listing any.
        { call: 'glob', with: { pattern: '*' } },
        { call: 'question', with: { questions: [question] } },
      ],
      [shell('echo three')],
      [{ say: 'Done' }],
    ]),
    { permissionRules: [{ tool: 'glob', pattern: '*', action: 'ask' }] },
  );
  const { service, id } = agent;
  await service.send(id, 'Go');
  const cards = await agent.asked(4);
  await service.stop(id);
  expect(service.context.chat(id)?.status).toBe('stopped');
  expect(agent.cards()).toMatchObject(
    cards.map(({ type }) => (type === 'question' ? { expired: true } : { decision: 'reject' })),
  );
  const { env } = service.context;
  const directory = env?.dirs.get(id) ?? '';
  for (const kind of ['permission', 'question'] as const) {
    expect(env && (await listRuntimeRequests(env.runtime, kind, directory, PATIENCE_MS))).toEqual(
      [],
    );
  }
  await service.send(id, 'Go on');
  const [card] = await agent.asked(1);
  expect(card).toMatchObject({ detail: 'echo three' });
  await service.answerPermission(id, card?.id ?? '', 'once', '');
  expect((await agent.outcome()).slice(-2)).toEqual(['shell completed', 'Done']);
});

test('subagents start one after another, and not at all once they are off', async () => {
  const parts = ['part 1', 'part 2', 'part 3'];
  const atWork = new Set<string>();
  const started: string[] = [];
  const finish = Promise.withResolvers<void>();
  const agent = await askingAgent(
    async ({ tools, messages }) => {
      if (tools.length === 0) return [{ say: 'Title' }];
      const own = parts.find(part =>
        messages.some(({ role, text }) => role === 'user' && text === part),
      );
      if (own === undefined) {
        return messages.some(({ role }) => role === 'tool')
          ? [{ say: 'Done' }]
          : parts.map(prompt => ({
              call: 'task',
              with: { description: prompt, prompt, subagent_type: 'general' },
            }));
      }
      expect(atWork.size).toBe(0);
      atWork.add(own);
      started.push(own);
      if (started.length === 2) await finish.promise;
      atWork.delete(own);
      return [{ say: own }];
    },
    { subagents: { enabled: true, maxParallel: 1 } },
  );
  const { service, id } = agent;
  await service.send(id, 'Go');
  await expect.poll(() => started.length).toBe(2);
  agent.change({ subagents: { enabled: false, maxParallel: 1 } });
  await service.approvals.refreshPermissions(id);
  finish.resolve();
  expect((await agent.outcome()).toSorted()).toEqual([
    'Done',
    'agent completed',
    'agent completed',
    'agent error',
  ]);
  expect(started).toHaveLength(2);
  expect(agent.cards()).toEqual([]);
});
