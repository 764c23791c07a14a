/** All chats reach the application's tools with one token: a call must never count as another chat's. */
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { startTestAgent } from '../../../../../test/support/agent/test-agent.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import { bridgeEndpoint } from '../../../core/host-services/bridge.ts';
import { startHostBridge } from '../../host-bridge/bridge-server.ts';

const ROUNDS = 10;

test('chats that make the same calls at the same moment are each known by their own', async () => {
  const callers = new Map<string, readonly string[]>();
  await using router = await startStandInRouter({
    script({ tools, messages }) {
      if (tools.length === 0) return [{ say: 'Title' }];
      const asked = messages.findLastIndex(({ role }) => role === 'user');
      const request = messages[asked]?.text ?? '';
      const answers = messages.slice(asked).filter(({ role }) => role === 'tool');
      const told = answers.map(({ text }) => text);
      callers.set(request, told);
      if (told.length >= ROUNDS * 2) return [{ say: 'Done' }];
      const click = { call: 'host_click', with: {} };
      if (told.length > 0 || request.startsWith('Help')) return [click, click];
      const task = { description: 'Help', prompt: `Help ${request}`, subagent_type: 'general' };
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
  const hostBridge = () => bridgeEndpoint(bridge);
  const profile = temporaryFolder();
  await using agent = await startTestAgent({ router, profile, changes: { hostBridge } });
  const tools = { ...DEFAULT_TASK_SETTINGS.tools, computerUse: true };
  const first = agent.newChat({ approvals: 'always', tools });
  await work(first.id);
  // The engine begins a fork in the folder of its source.
  await work(first.id, agent.service.fork(first.id, null).id);

  async function work(...ids: readonly string[]) {
    await Promise.all(ids.map(id => agent.service.send(id, id)));
    await Promise.all(ids.map(id => agent.reached(id, 'done', 'error')));
    for (const id of ids) {
      const clicks = Array(ROUNDS * 2).fill(id);
      expect(callers.get(`Help ${id}`)).toEqual(clicks);
      expect(callers.get(id)).toEqual(clicks.with(1, expect.stringContaining('Done')));
    }
  }
});
