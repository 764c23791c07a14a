import { realpathSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { agentProfile } from '../../../../../test/support/agent/agent-profile.ts';
import { startTestAgent } from '../../../../../test/support/agent/test-agent.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { LiveSettings } from '../../../core/settings/settings-service.ts';
import { connectorServer } from '../environment/fixtures/connector-server.ts';

test("the user's programs run where the chat's agent works, and never cost it its task", async () => {
  const doc: LiveSettings = {};
  const { service, ...agent } = await talkingAgent(doc);
  const folder = temporaryFolder();
  const settings = { folders: [{ path: folder, mode: 'rw' }] } as const;
  const [chat, other] = [agent.newChat(settings), agent.newChat(settings)];
  const place = await service.previewServerPlace(chat.id);
  expect(place).toMatchObject({ guestFolder: folder, hostFolder: realpathSync(folder) });
  expect((await service.previewServerPlace(other.id)).environment).toBe(place.environment);

  await service.send(chat.id, 'Talk');
  const { env } = service.context;
  // The next task needs another environment.
  doc.agents = [agentProfile('own', 'Own')];
  expect(await service.terminalCommand(chat.id)).toMatchObject({ cwd: folder });
  await expect(service.terminalCommand(other.id)).rejects.toThrow('another task is running');
  expect(service.context.env).toBe(env);
  await service.stop(chat.id);
  expect((await service.previewServerPlace(other.id)).environment).not.toBe(place.environment);

  await service.archive(other.id, true);
  await expect(service.previewServerPlace(other.id)).rejects.toThrow('chat-archived-or-deleted');
  await expect(service.terminalCommand('gone')).rejects.toThrow('unknown chat');
});

test('the engine itself tells whether it can use a connector', async () => {
  const { connector, stop } = await connectorServer();
  const { service, ...agent } = await talkingAgent({ connectors: [connector] });
  const chat = agent.newChat();
  const tools = { ...chat.settings.tools, connectors: [connector.id] };
  const settings = { ...chat.settings, tools };
  await service.checkLocalConnector(settings, connector.id);
  await expect(service.checkLocalConnector(settings, 'unknown')).rejects.toThrow(
    'connector-mcp-not-connected',
  );
  await service.send(chat.id, 'Talk');
  await expect(service.checkLocalConnector(settings, connector.id)).rejects.toThrow(
    'agent-busy-retry-later',
  );
  await service.resetEnvironment();
  await stop();
  await expect(service.checkLocalConnector(settings, connector.id)).rejects.toThrow(/connect/i);
});

/** Its model never comes to an end. */
async function talkingAgent(doc: LiveSettings) {
  const router = await startStandInRouter({ script: () => [{ say: 'Well' }, { pause: 60_000 }] });
  const agent = await startTestAgent({ router, profile: temporaryFolder(), doc });
  onTestFinished(async () => {
    await agent[Symbol.asyncDispose]();
    await router[Symbol.asyncDispose]();
  });
  return agent;
}
