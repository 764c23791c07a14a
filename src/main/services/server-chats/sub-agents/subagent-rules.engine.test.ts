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
    run('touch forbidden.txt'),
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
  '%s: a subagent does what its chat may without asking, and nothing that it forbids',
  async kind => {
    const { start, say, settings, store } = await chatsOnServer(kind, script);
    const chats = start();
    const permissionRules = [{ tool: 'bash', pattern: 'touch *', action: 'deny' }] as const;
    const { id } = await chats.sessions.create(settings({ permissionRules }));
    const cards = () =>
      store
        .listMessages(id)
        .flatMap(message => (message.role === 'assistant' ? message.parts : []))
        .filter(part => part.type === 'permission');
    const files = async () => {
      const { client, binding } = await chats.authority.context(id);
      const { data = [] } = await client.v2.file.list({ directory: binding.directory, path: '' });
      return data.map(({ name }) => name);
    };
    await say(id, 'Delegate');
    expect(cards()).toEqual([]);
    expect(await files()).toContain('allowed.md');

    await chats.settings.applyPolicy(id, 'auto-read');
    await say(id, 'Delegate', 'awaiting');
    // The start of the subagent, and then what it does.
    await chats.answerPermission(id, cards()[0]?.id ?? '', 'once', '');
    await expect.poll(() => cards()[1]).toMatchObject({ detail: 'cp a.md allowed.md' });
    await chats.answerPermission(id, cards()[1]?.id ?? '', 'once', '');
    await expect.poll(() => store.getChat(id)?.status).toBe('done');
    expect(await files()).not.toContain('forbidden.txt');
  },
);
