import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { createOpencodeClient } from '@opencode-ai/sdk/v2/client';
import { expect, onTestFinished, test } from 'vitest';
import { chat } from '../../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../../domain/tasks/task-settings.ts';
import { permissionRequest } from '../../opencode/engine-records.ts';
import { preparedAgent } from '../prompt/fixtures/prepared-agent.ts';
import { newSessionState } from '../sessions/session-state.ts';
import { AgentApprovals } from './agent-approvals.ts';

test('an answer that the engine does not take fails, and can be given again', async () => {
  const engine = await listeningEngine({ approvals: 'always' });
  const { context, approvals, replied, ask } = engine;
  const state = await ask('one', 'bash');
  const decision = () => state.permissions.get('request of one')?.part.decision;
  expect(context.chat('one')?.status).toBe('awaiting');
  engine.status = 503;
  const answer = () => approvals.answerPermission('one', 'request of one', 'once', '');
  await expect(answer()).rejects.toThrow('permission reply failed');
  expect([decision(), context.chat('one')?.status]).toEqual([null, 'awaiting']);
  engine.status = 200;
  replied.length = 0;
  await Promise.all([answer(), answer()]);
  expect([decision(), context.chat('one')?.status]).toEqual(['once', 'running']);
  expect(replied).toHaveLength(1);
});

test('what the settings could not answer is put before the user', async () => {
  const engine = await listeningEngine();
  engine.status = 503;
  const state = await engine.ask('one', 'bash');
  expect(state.permissions.get('request of one')?.part.decision).toBeNull();
  expect(engine.context.chat('one')?.status).toBe('awaiting');
});

/** Takes answers without being asked for anything else. */
async function listeningEngine(settings: Partial<TaskSettings> = {}) {
  const replied: string[] = [];
  const engine = { status: 200 };
  const server = createServer((request, response) => {
    replied.push(request.url ?? '');
    response.writeHead(engine.status, { 'Content-Type': 'application/json' }).end('{}');
  });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  const { port } = server.address() as AddressInfo;
  const baseUrl = `http://127.0.0.1:${port}`;

  const { store } = openedStore();
  const { context, env, prompt } = preparedAgent(temporaryFolder(), store);
  const client = createOpencodeClient({ baseUrl });
  context.env = { ...env, runtime: { ...env.runtime, baseUrl, client } };
  const approvals = new AgentApprovals(context, prompt, () => {});
  return Object.assign(engine, {
    context,
    approvals,
    replied,
    async ask(id: string, permission: string) {
      const sid = `session of ${id}`;
      const state = newSessionState(id);
      store.putChat(
        chat(id, { status: 'running', settings: { ...DEFAULT_TASK_SETTINGS, ...settings } }),
        sid,
      );
      context.sessions.set(sid, state);
      context.chatToSession.set(id, sid);
      const request = permissionRequest.parse({
        id: `request of ${id}`,
        sessionID: sid,
        permission,
      });
      state.pending.set(request.id, request);
      await approvals.resolveLivePermission(sid, state, request);
      return state;
    },
  });
}
