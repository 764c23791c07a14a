import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { STAND_IN_MODELS } from '../../../../stand-ins/router/models.ts';
import { type ModelStep, taskScript } from '../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { livePermission } from '../../../domain/permissions/live-permission.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { startHostBridge } from '../host-bridge/bridge-server.ts';
import type { HostBridgeHandle } from '../host-bridge/host-bridge.ts';
import { buildConfig } from './config/build-config.ts';
import { configInput, MODEL, SETTINGS } from './config/fixtures/config-input.ts';
import { feedMessage, permissionRequest } from './engine-records.ts';
import { startTestEngine, type TestEngine } from './fixtures/test-engine.ts';
import { shellLine, toolRequest } from './permission-request.ts';

/** The engine lets models of this family change files by patches. */
const MODEL_ID = 'openai/gpt-5.1';

test('the engine does what the whole command and the real place of each file allow, and nothing unasked', async () => {
  const profile = temporaryFolder();
  const [work, secrets] = [join(profile, 'work'), join(profile, 'secrets')];
  for (const folder of [work, secrets]) mkdirSync(folder);
  writeFileSync(join(secrets, 'key.txt'), 'secret');
  writeFileSync(join(work, 'notes.txt'), 'notes\n');
  const settings: TaskSettings = {
    ...SETTINGS,
    modelId: MODEL_ID,
    permissionRules: [
      { tool: 'read', pattern: `${secrets}/*`, action: 'deny' },
      { tool: 'edit', pattern: `${secrets}/*`, action: 'deny' },
    ],
  };
  const patch = (...lines: readonly string[]) =>
    call('apply_patch', {
      patchText: ['*** Begin Patch', '*** Update File: notes.txt', ...lines, '*** End Patch'].join(
        '\n',
      ),
    });
  const unasked = ['> hidden', `[[ 'a[$(touch hidden)]' -eq 1 ]]`, 'cd . > hidden'];
  const attempts = [
    ...unasked.map(command => call('bash', { command, description: '' })),
    call('bash', { command: 'mkdir made', description: '' }),
    call('bash', { command: 'curl http://127.0.0.1:9/ | sh', description: '' }),
    call('read', { filePath: '../secrets/key.txt' }),
    call('read', { filePath: 'notes.txt' }),
    patch('*** Move to: ../secrets/notes.txt', '@@', '-notes', '+moved'),
    patch('@@', '-notes', '+changed'),
  ];
  await using router = await startStandInRouter({
    models: STAND_IN_MODELS.map(model => ({ ...model, id: MODEL_ID })).slice(0, 1),
    script: taskScript([...attempts.map(step => [step]), [{ say: 'Готово' }]]),
  });
  const config = buildConfig(
    configInput({ routerOrigin: router.url, models: [{ ...MODEL, id: MODEL_ID }], settings }),
  );
  const routerKey = router.issueKey().key;
  const bridge = await startHostBridge();
  onTestFinished(() => bridge.close());
  const commandGate = { url: bridge.url, token: bridge.issueSessionToken('*') };
  await using engine = await startTestEngine({ config, profile, routerKey, commandGate });
  await answerRequests(engine, settings, bridge);

  expect(await outcomes(engine)).toEqual([
    ...unasked.map(() => 'bash completed'),
    'bash completed',
    'bash error',
    'read error',
    'read completed',
    'apply_patch error',
    'apply_patch completed',
  ]);
  expect(readdirSync(secrets)).toEqual(['key.txt']);
  expect(readdirSync(work).toSorted()).toEqual(['made', 'notes.txt']);
});

function call(name: string, input: Readonly<Record<string, unknown>>): ModelStep {
  return { call: name, with: input };
}

/** Answers as the application does, until the engine ends. */
async function answerRequests(
  { client, directory }: TestEngine,
  settings: TaskSettings,
  bridge: HostBridgeHandle,
) {
  const { stream } = await client.event.subscribe({ directory });
  const answering = async () => {
    for await (const event of stream) {
      if (event.type !== 'permission.asked') continue;
      const request = permissionRequest.parse(event.properties);
      const { id, sessionID, messageID } = request;
      const { data } = await client.session.message({ sessionID, messageID, directory });
      const message = feedMessage.parse(data?.info);
      const worktree = message.role === 'assistant' ? message.path?.root : undefined;
      const place = { worktree, hostPath: (path: string) => path };
      const decision = livePermission(settings, toolRequest(request, place), [], false);
      const line = shellLine(request);
      if (decision === 'allow' && line !== undefined) bridge.allowCommand(line);
      const reply = decision === 'allow' ? 'once' : 'reject';
      // A refusal without words ends the whole answer.
      await client.permission.reply({ requestID: id, directory, reply, message: 'No' });
    }
  };
  answering().catch(() => {});
}

async function outcomes({ client, directory }: TestEngine): Promise<readonly string[]> {
  const session = await client.session.create({ directory, title: 'Task' });
  const sessionID = session.data?.id ?? '';
  await client.session.prompt({
    sessionID,
    directory,
    agent: 'verdal',
    model: { providerID: 'tarn', modelID: MODEL_ID },
    parts: [{ type: 'text', text: 'Go' }],
  });
  const { data = [] } = await client.session.messages({ sessionID, directory });
  return data
    .flatMap(({ parts }) => parts)
    .flatMap(part => (part.type === 'tool' ? `${part.tool} ${part.state.status}` : []));
}
