import { expect, test } from 'vitest';
import type { ModelRequest, ModelStep } from '../../../../../stand-ins/router/script.ts';
import { chatsOnServer } from '../../../../../test/support/servers/chats-on-server.ts';

const run = (command: string): ModelStep => ({
  call: 'bash',
  with: { command, description: command },
});
/** What each agent does, by its task. */
const STEPS: Readonly<Record<string, readonly ModelStep[]>> = {
  Delegate: [
    {
      call: 'task',
      with: { description: 'Make files', prompt: 'Make', subagent_type: 'general' },
    },
  ],
  Make: [run('touch forbidden.txt'), run('cp a.md allowed.md')],
};

function script({ messages }: ModelRequest): readonly ModelStep[] {
  const last = messages.at(-1);
  return (last?.role === 'user' && STEPS[last.text.trim()]) || [{ say: 'Done' }];
}

test.each(['opencode', 'supervisor'] as const)(
  '%s: a subagent runs no command that its chat forbids, and asks for the others',
  async kind => {
    const { start, say, settings, store } = await chatsOnServer(kind, script);
    const chats = start();
    const { id } = await chats.sessions.create(
      settings({ permissionRules: [{ tool: 'bash', pattern: 'touch *', action: 'deny' }] }),
    );
    await say(id, 'Delegate', 'awaiting');
    const cards = store
      .listMessages(id)
      .flatMap(message => (message.role === 'assistant' ? message.parts : []))
      .filter(part => part.type === 'permission');
    expect(cards).toHaveLength(1);
    await chats.answerPermission(id, cards[0]?.id ?? '', 'once', '');
    await expect.poll(() => store.getChat(id)?.status).toBe('done');
    const { client, binding } = await chats.authority.context(id);
    const { data = [] } = await client.v2.file.list({ directory: binding.directory, path: '' });
    const names = data.map(({ name }) => name);
    expect(names).toContain('allowed.md');
    expect(names).not.toContain('forbidden.txt');
  },
);
