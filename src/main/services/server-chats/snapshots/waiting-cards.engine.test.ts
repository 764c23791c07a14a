import { expect, test } from 'vitest';
import type { ModelAnswer, ModelStep } from '../../../../../stand-ins/router/script.ts';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { servedChats } from '../../../../../test/support/servers/served-chats.ts';

const PATIENCE = { timeout: PATIENCE_MS };

/** The engine can't list a request without a folder, nor any other beside it. */
const SEARCH: ModelStep = { call: 'glob', with: { pattern: '*' } };
const options = Array.from({ length: 13 }, (_, index) => ({
  label: index === 0 ? '' : `Number ${index}`,
  description: '',
}));
const QUESTION: ModelStep = {
  call: 'question',
  with: { questions: [{ header: 'Choice', question: 'Which one?', options }] },
};
const COMMAND: ModelStep = { call: 'bash', with: { command: 'echo hi', description: 'Greet' } };
const SUBAGENT: ModelStep = {
  call: 'task',
  with: { description: 'Greet', prompt: 'command', subagent_type: 'general' },
};

/** Each agent does what its task names, and then ends. */
function script(steps: Readonly<Record<string, ModelStep>>) {
  return ({ messages }: { readonly messages: readonly { role: string; text: string }[] }) => {
    const last = messages.at(-1);
    const step = last?.role === 'user' ? steps[last.text.trim()] : undefined;
    const answer: ModelAnswer = [step ?? { say: 'Done.' }];
    return answer;
  };
}

test('what a server is unable to list, and what is odd, keeps no chat from its cards', async () => {
  const chats = await servedChats(script({ search: SEARCH, question: QUESTION }));
  const ask = { permissionRules: [{ tool: 'glob', pattern: '*', action: 'ask' }] } as const;
  const [searching, asking] = [await chats.create(ask), await chats.create()];
  for (const { id } of [searching, asking]) await chats.service.messages(id);
  await chats.say(searching.id, 'search');
  await chats.until(searching.id, 'awaiting');
  await chats.say(asking.id, 'question');
  await chats.until(asking.id, 'awaiting');
  const question = chats.lastParts(asking.id).find(part => part.type === 'question');
  expect(question?.questions[0]?.options).toHaveLength(12);
  await chats.service.answerQuestion(asking.id, question?.id ?? '', [['Number 3']], {
    kind: 'user',
  });
  await chats.until(asking.id, 'done');
  expect(chats.lastParts(asking.id)).toContainEqual(
    expect.objectContaining({ type: 'question', answers: [['Number 3']] }),
  );
  const search = chats.lastParts(searching.id).find(part => part.type === 'permission');
  await chats.service.answerPermission(searching.id, search?.id ?? '', 'once', '');
  await chats.until(searching.id, 'done');
});

test('what a subagent asks stands at the step that started it', async () => {
  const chats = await servedChats(script({ delegate: SUBAGENT, command: COMMAND }));
  const { id } = await chats.create({
    permissionRules: [{ tool: 'bash', pattern: '*', action: 'ask' }],
  });
  await chats.service.messages(id);
  await chats.say(id, 'delegate');
  await chats.until(id, 'awaiting');
  const [step, card] = chats.lastParts(id);
  expect([step, card]).toMatchObject([{ type: 'tool', kind: 'agent' }, { type: 'permission' }]);
  expect(await chats.service.subagents(id)).toMatchObject([
    { title: 'Greet', agent: 'general', status: 'running', endedAt: null },
  ]);
  await chats.service.answerPermission(id, card?.id ?? '', 'once', '');
  await chats.until(id, 'done');
  const [subagent] = await chats.service.subagents(id);
  expect(subagent).toMatchObject({ status: 'done', endedAt: expect.any(Number) });
  expect(subagent?.messages.at(-1)).toMatchObject({ parts: [{ markdown: 'Done.' }] });
  const own = chats.store
    .listMessages(id)
    .flatMap(message => (message.role === 'assistant' ? (message.usage?.inputTokens ?? 0) : 0));
  const taken = () => chats.store.getChat(id)?.tokens?.input ?? 0;
  await expect.poll(taken, PATIENCE).toBeGreaterThan(own.reduce((sum, tokens) => sum + tokens));
});
