/** All chats reach the application's tools with one token: a call must never count as another chat's. */
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { startTestAgent } from '../../../../test/support/test-agent.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/task-settings.ts';
import { bridgeEndpoint } from '../../core/host-services/bridge.ts';
import { startHostBridge } from '../host-bridge/host-bridge.ts';

const ROUNDS = 10;

test('chats that make the same calls at the same moment are each known by their own', {
  timeout: 60_000,
}, async () => {
  const results = new Map<string, readonly string[]>();
  await using router = await startStandInRouter({
    script({ tools, messages }) {
      if (tools.length === 0) return [{ say: 'Title' }];
      const request = messages.findLast(({ role }) => role === 'user')?.text ?? '';
      const answers = messages.flatMap(({ role, text }) => (role === 'tool' ? text : []));
      results.set(request, answers);
      const [chatId, subagent] = request.split(' ');
      if (answers.length >= ROUNDS * 2) return [{ say: 'Done' }];
      const click = { call: 'host_click', with: {} };
      if (answers.length > 0 || subagent) return [click, click];
      const prompt = `${chatId} subagent`;
      const task = { description: 'Click', prompt, subagent_type: 'general' };
      return [click, { call: 'task', with: task }];
    },
  });
  const bridge = await startHostBridge({
    registerTools(server, toolSession) {
      server.registerTool('click', {}, async () => {
        const text = String(await agent.service.bridgeChat(toolSession));
        return { content: [{ type: 'text', text }] };
      });
    },
  });
  onTestFinished(() => bridge.close());
  // The engine may know its folders by their real paths.
  const profile = join(temporaryFolder(), 'profile');
  symlinkSync(temporaryFolder(), profile);
  const hostBridge = () => bridgeEndpoint(bridge);
  await using agent = await startTestAgent({ router, profile, changes: { hostBridge } });
  const tools = { ...DEFAULT_TASK_SETTINGS.tools, computerUse: true };
  const chats = [1, 2].map(() => agent.newChat({ approvals: 'always', tools }));
  await Promise.all(chats.map(({ id }) => agent.service.send(id, id)));
  await Promise.all(chats.map(({ id }) => agent.reached(id, 'done', 'error')));
  for (const { id } of chats) {
    const clicks = Array(ROUNDS * 2).fill(id);
    expect(results.get(`${id} subagent`)).toEqual(clicks);
    expect(results.get(id)).toEqual(clicks.with(1, expect.stringContaining('Done')));
  }
});
