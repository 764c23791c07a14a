import { expect, test } from 'vitest';
import type { ChatRecord } from '../src/domain/chats/chat-records.ts';
import type { DecisionsSnapshot } from '../src/domain/decisions/decisions.ts';
import { agentProfile } from './support/agent/agent-profile.ts';
import { feedOf, ID, startChat, statusOf } from './support/application/one-chat.ts';
import { workingApp } from './support/application/working-app.ts';

test('a question that waits for the user can be handed to an agent, who answers it once', async () => {
  const options = ['Old', 'New'].map(label => ({ label, description: '' }));
  const questions = [{ header: 'Files', question: 'Which one stays?', options }];
  const replies: string[] = [];
  const { start } = await workingApp(({ tools, messages }) => {
    const last = messages.at(-1);
    if (messages.some(({ text }) => text.includes('Which one stays?')) && tools.length === 0) {
      return [{ say: '{"answers": [["New"]], "confidence": 0.9, "reason": "It is newer"}' }];
    }
    if (tools.length === 0) return [{ say: 'Title' }];
    if (last?.role !== 'tool') return [{ call: 'question', with: { questions } }];
    replies.push(last.text);
    return [{ say: 'Done' }];
  });
  const app = await start();
  await app.call('settings.save', { agents: [agentProfile('lead', 'Lead')] }, {});
  await startChat(app);
  const decisions = async () => (await app.call('decisions.snapshot')) as DecisionsSnapshot;
  await expect.poll(async () => (await decisions()).open).toHaveLength(1);
  const [open] = (await decisions()).open;
  expect(open).toMatchObject({ kind: 'question', chatId: ID, chatTitle: 'Hello' });

  await app.call('decisions.delegate', open?.id, 'lead');
  await expect.poll(() => statusOf(app)).toBe('done');
  expect(replies).toEqual([expect.stringContaining('New')]);
  await expect.poll(decisions).toMatchObject({
    open: [],
    records: [{ chatId: ID, answer: ['New'], by: { agentId: 'lead' }, reason: 'It is newer' }],
  });
});

test('an agent hears how the task went that it proposed', async () => {
  const heard: string[] = [];
  const { start } = await workingApp(({ tools, messages }) => {
    const proposal = tools.find(({ name }) => name.endsWith('propose_task'));
    const said = messages.filter(({ role }) => role === 'user').map(({ text }) => text);
    if (!proposal) return [{ say: 'Title' }];
    heard.splice(0, heard.length, ...said);
    if (messages.at(-1)?.text !== 'Hello') return [{ say: 'Done' }];
    return [{ call: proposal.name, with: { title: 'Photos', brief: 'Sort the photos' } }];
  });
  const app = await start();
  await startChat(app);
  await expect.poll(() => statusOf(app)).toBe('done');
  const proposal = (await feedOf(app))
    .flatMap(message => (message.role === 'assistant' ? message.parts : []))
    .find(part => part.type === 'proposal');
  const startProposal = () => app.call('agent.startProposal', ID, proposal?.id);
  const chats = (await Promise.all([startProposal(), startProposal()])) as readonly ChatRecord[];
  const [id, again] = chats.map(chat => chat.id);
  expect(again).toBe(id);
  await expect.poll(() => statusOf(app, id)).toBe('done');

  const heardWhenAsked = async () => {
    await app.call('agent.send', ID, 'How did it go?', []);
    await expect.poll(() => statusOf(app)).toBe('done');
    return heard.join();
  };
  // What the user asks at once may overtake it: then it is told after that answer.
  await expect
    .poll(heardWhenAsked)
    .toContain('Задача «Photos», которую ты предложил, закончила ход');
});
