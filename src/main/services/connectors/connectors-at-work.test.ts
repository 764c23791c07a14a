/** A server that another application knows, in the hands of a real agent. */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { taskScript } from '../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { startTestAgent } from '../../../../test/support/agent/test-agent.ts';
import { statusOf } from '../../../../test/support/records/status-of.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { HostedServer } from '../../../domain/connectors/connector-imports.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { logFlushed } from '../log/log.ts';

const ID = 'imported_everything';
const SECRET = 'the "token" of a service';
const PROGRAM = '@modelcontextprotocol/server-everything/dist/index.js';
const EVERYTHING: HostedServer = {
  transport: 'stdio',
  command: process.execPath,
  args: [fileURLToPath(import.meta.resolve(PROGRAM))],
  env: { SERVICE_TOKEN: SECRET },
};

test('an agent uses an imported server as far as the user allows, also after a restart', async () => {
  const call = (tool: string, input = {}) => [{ call: `connector_${ID}_${tool}`, with: input }];
  await using router = await startStandInRouter({
    script: taskScript([
      call('echo', { message: 'hi' }),
      call('echo', { message: 'again' }),
      call('get-env'),
      [{ say: 'Done' }],
    ]),
  });
  const profile = temporaryFolder();
  const doc = {};
  {
    await using before = await startTestAgent({ router, profile, doc });
    const connected = await before.connectors.connectHosted(ID, 'Everything', EVERYTHING);
    expect(connected).toMatchObject({ hosted: 'command', url: '', status: 'connected' });
  }

  await using agent = await startTestAgent({ router, profile, doc });
  const { service, store, connectors } = agent;
  const tools = { ...DEFAULT_TASK_SETTINGS.tools, connectors: [ID] };
  const { id } = agent.newChat({ approvals: 'always', tools });
  const parts = () =>
    store.listMessages(id).flatMap(message => (message.role === 'assistant' ? message.parts : []));
  const openCard = () =>
    parts().find(part => part.type === 'permission' && part.decision === null && part);
  const answer = async (action: string, decision: 'once' | 'reject') => {
    await expect.poll(openCard).toMatchObject({ action });
    await service.answerPermission(id, openCard()?.id ?? '', decision, '');
  };
  await service.send(id, 'Say hi');
  await answer('Everything: echo', 'once');
  await answer('Everything: запуск', 'once');
  await answer('Everything: echo', 'reject');
  await answer('Everything: get-env', 'once');
  await agent.reached(id, 'done', 'error');
  expect(parts().flatMap(part => (part.type === 'tool' ? part.details : []))).toEqual([
    { output: 'Echo: hi' },
    { error: 'Connector action denied' },
    { output: expect.stringContaining('"SERVICE_TOKEN": "***"') },
  ]);

  const bridge = service.context.options.hostBridge();
  const statusWith = (connector: string) =>
    statusOf(`${bridge?.url}/connectors/${ID}`, {
      authorization: `Bearer ${connectors.grants.issue(connector)}`,
    });
  expect([await statusWith(ID), await statusWith('another')]).toEqual([405, 401]);

  await logFlushed();
  const files = readdirSync(profile, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'latin1'));
  const told = [...files, JSON.stringify(agent.events)];
  expect(told.filter(text => text.includes('of a service'))).toEqual([]);
});
