import { expect, test } from 'vitest';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { chatsOnServer } from '../../../../../test/support/servers/chats-on-server.ts';
import type { MessagePart } from '../../../../domain/chats/message-parts.ts';
import { ProjectFilesService } from '../../servers/projects/project-files-service.ts';
import type { RemoteAgentService } from '../remote-agent-service.ts';

const run = (command: string) => ({ call: 'bash', with: { command, description: command } });
const ASK = { approvals: 'always' } as const;

async function card<Type extends 'permission' | 'question'>(
  chats: RemoteAgentService,
  chatId: string,
  type: Type,
): Promise<Extract<MessagePart, { type: Type }>> {
  const feed = await chats.messages(chatId);
  const parts = feed.flatMap(message => (message.role === 'assistant' ? message.parts : []));
  const found = parts.findLast(part => part.type === type);
  if (!found) throw new Error(`no ${type} is shown`);
  return found as Extract<MessagePart, { type: Type }>;
}

test('an answer for the whole chat is asked for once, and reaches only what was asked', async () => {
  const { start, say, settings } = await chatsOnServer('supervisor', [
    [run('cp a.md b.md')],
    [{ say: 'Done' }],
    [run('cp a.md b.md')],
    [{ say: 'Done again' }],
  ]);
  const chats = start();
  const { id } = await chats.sessions.create(settings(ASK));
  await say(id, 'Copy it', 'awaiting');
  const asked = await card(chats, id, 'permission');
  const other = chats.answerPermission(id, `${asked.id}0`, 'once', '');
  await expect(other).rejects.toThrow('remote-decision-expired');
  await chats.answerPermission(id, asked.id, 'chat', '');
  const decision = async () => (await card(chats, id, 'permission')).decision;
  expect(await decision()).toBe('chat');
  await say(id, 'Copy it again');
  expect(await chats.messages(id)).toHaveLength(4);
});

test('an answer has to fit its question, and reaches the agent', async () => {
  const options = ['Red', 'Blue'].map(label => ({ label, description: label }));
  const heard: string[] = [];
  const { start, say, settings } = await chatsOnServer('opencode', ({ messages, tools }) => {
    const last = messages.at(-1);
    if (last?.role === 'tool') heard.push(last.text);
    if (last?.role === 'tool' || tools.length === 0) return [{ say: 'Done' }];
    const questions = [{ question: 'Which colour?', header: 'Colour', options }];
    return [{ call: 'question', with: { questions } }];
  });
  const chats = start();
  const { id } = await chats.sessions.create(settings());
  await say(id, 'Ask', 'awaiting');
  const asked = await card(chats, id, 'question');
  for (const answers of [
    [],
    [['Red'], ['Blue']],
    [['Red', 'Blue']],
    [[' ']],
    [['a'.repeat(4001)]],
  ]) {
    const unfit = chats.answerQuestion(id, asked.id, answers);
    await expect(unfit).rejects.toThrow('remote-question-expired-or-invalid');
  }
  await chats.answerQuestion(id, asked.id, [['Blue']]);
  await expect.poll(() => heard.join(), { timeout: PATIENCE_MS }).toContain('Blue');
  expect((await card(chats, id, 'question')).answers).toEqual([['Blue']]);
});

test('a stopped chat asks nothing, and what the engine could not even list is refused', async () => {
  const { start, say, settings } = await chatsOnServer('supervisor', [
    // Without a path: the engine fails to list what it asks.
    [{ call: 'glob', with: { pattern: '*.md' } }],
    [{ say: 'Never said' }],
  ]);
  const chats = start();
  const { id } = await chats.sessions.create(settings(ASK));
  await say(id, 'Look around', 'awaiting');
  await chats.stop(id);
  const { client, binding } = await chats.authority.context(id);
  const { data } = await client.v2.permission.list({ directory: binding.directory });
  expect(data).toEqual([]);
  await chats.messages(id);
  expect(chats.authority.chat(id).status).toBe('stopped');
});

test('a revert tells of every file that it puts back, and can be taken back', async () => {
  const git = 'git init -q && git add . && git -c user.name=A -c user.email=a@b.c commit -qm A';
  const { start, say, settings, connections, connectionId } = await chatsOnServer('supervisor', [
    [run(git)],
    [{ say: 'Done' }],
    [run('cp a.md b.md; cp a.md gone.md')],
    [{ say: 'Done' }],
    [run('echo more >> a.md; rm gone.md')],
    [{ say: 'Done' }],
  ]);
  const chats = start();
  const { id } = await chats.sessions.create(settings());
  await say(id, 'Begin');
  // An engine sees only at its start that a folder has a repository.
  const { environmentId, generation } = chats.authority.binding(id);
  await connections.stopEnvironment(connectionId, environmentId ?? '', generation);
  await say(id, 'Copy');
  await say(id, 'Change');
  const files = async () => {
    const place = chats.authority.binding(id).environmentId ?? '';
    const { manifest } = await connections.resultSource(connectionId, place);
    return manifest.files.map(({ path, bytes }) => `${path} ${bytes}`).sort();
  };
  const after = await files();
  const [, , copying] = await chats.messages(id);
  const preview = await chats.revertPreview(id, copying?.id ?? '');
  expect(preview.recorded).toBe(true);
  expect(preview.files.map(({ path, kind }) => `${kind} ${path.split('/').at(-1)}`).sort()).toEqual(
    ['added b.md', 'modified a.md'],
  );
  await chats.revert(id, copying?.id ?? '');
  expect(await files()).toEqual(['a.md 5']);
  await chats.unrevert(id);
  expect(await files()).toEqual(after);
});

test('a stop in a shared project frees it, and its conversation can be taken back and forward', async () => {
  const { start, say, settings, connections, connectionId } = await chatsOnServer(
    'opencode',
    // The stop may come before the first question does.
    ({ messages, tools }) => {
      const last = messages.at(-1);
      if (last?.role !== 'user' || tools.length === 0) return [{ say: 'Done' }];
      return [run(last.text.includes('Wait') ? 'sleep 1000' : 'cp a.md b.md')];
    },
  );
  const chats = start();
  const { id } = await chats.sessions.create(settings());
  await say(id, 'Wait', 'running');
  const { directory } = chats.authority.binding(id);
  const files = new ProjectFilesService(connections, openedStore().store);
  const isFree = async () => (await files.status(connectionId, directory)).available;
  await expect.poll(isFree, { timeout: PATIENCE_MS }).toBe(false);
  await chats.stop(id);
  expect([await isFree(), chats.authority.chat(id).status]).toEqual([true, 'stopped']);

  await say(id, 'Copy');
  const [, , copying] = await chats.messages(id);
  await chats.revert(id, copying?.id ?? '');
  expect(chats.authority.chat(id).revertedFrom).toBe(copying?.id);
  // The engine would drop for it what can still come back.
  expect(await chats.appNotice(id, 'A server has stopped')).toBe(false);
  await chats.unrevert(id);
  expect(chats.authority.chat(id).revertedFrom).toBeNull();
});
