import { expect, test } from 'vitest';
import {
  ALLOCATION,
  chatsOnServer,
  LOST,
  sessionsBeside,
} from '../../../../../test/support/servers/chats-on-server.ts';
import type { PermissionRule } from '../../../../domain/tasks/task-settings.ts';

const FORK = { method: 'POST', path: /\/fork$/, what: 'lost' } as const;
const NO_TOUCH: PermissionRule = { tool: 'bash', pattern: 'touch *', action: 'deny' };
const run = (command: string) => ({ call: 'bash', with: { command, description: command } });

test('a fork knows the conversation up to its message, and may do no more than its source', async () => {
  const { start, say, settings, server, connections, connectionId } = await chatsOnServer(
    'supervisor',
    [
      [{ say: 'First answer' }],
      [{ say: 'Second answer' }],
      [run('touch forbidden.txt'), run('cp a.md allowed.md')],
      [{ say: 'Done' }],
    ],
  );
  const chats = start();
  const source = await chats.sessions.create(settings({ permissionRules: [NO_TOUCH] }));
  await say(source.id, 'First');
  await say(source.id, 'Second');
  const [, answer] = await chats.messages(source.id);
  server.cause(ALLOCATION);
  const messageId = answer?.id ?? '';
  await expect(chats.fork(source.id, messageId)).rejects.toThrow(LOST);

  const later = start();
  const fork = await later.fork(source.id, messageId);
  expect(fork).toMatchObject({ title: 'First (форк)', forkSource: source.id });
  expect(await later.messages(fork.id)).toMatchObject([{ text: 'First' }, { role: 'assistant' }]);
  await say(fork.id, 'Third');
  const environmentId = later.authority.binding(fork.id).environmentId ?? '';
  const { manifest } = await connections.resultSource(connectionId, environmentId);
  expect(manifest.files.map(({ path }) => path).sort()).toEqual(['a.md', 'allowed.md']);
  expect(await connections.environments(connectionId)).toHaveLength(2);
});

test('a direct fork has the rules of its source, and is made once', async () => {
  const { start, say, settings, server } = await chatsOnServer('opencode', [
    [run('touch forbidden.txt'), run('cp a.md allowed.md')],
    [{ say: 'Done' }],
  ]);
  const chats = start();
  const source = await chats.sessions.create(settings({ permissionRules: [NO_TOUCH] }));
  const fork = await chats.fork(source.id, null);
  await say(fork.id, 'Make files');
  const { client, binding } = await chats.authority.context(fork.id);
  const { data: files = [] } = await client.v2.file.list({
    directory: binding.directory,
    path: '',
  });
  expect(files.map(({ name }) => name)).toEqual(expect.arrayContaining(['a.md', 'allowed.md']));
  expect(files.map(({ name }) => name)).not.toContain('forbidden.txt');
  server.cause(FORK);
  await expect(chats.fork(source.id, null)).rejects.toThrow('remote-fork-outcome-unknown');
  expect(await sessionsBeside(chats, source.id)).toHaveLength(3);
});
