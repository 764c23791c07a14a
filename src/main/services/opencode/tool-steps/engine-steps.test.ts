import { join } from 'node:path';
import { expect, test } from 'vitest';
import { STAND_IN_MODELS } from '../../../../../stand-ins/router/models.ts';
import { taskScript } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { buildConfig } from '../config/build-config.ts';
import { configInput, MODEL, SETTINGS } from '../config/fixtures/config-input.ts';
import { PROVIDER_ID } from '../config/router-provider.ts';
import { enginePart } from '../engine-records.ts';
import { startTestEngine } from '../fixtures/test-engine.ts';
import { filesFromTool } from './files-from-tool.ts';
import { mapToolPart } from './map-tool-part.ts';

const LARGE = 'openai/stand-in-large';
/** The engine lets models of this family write files as patches only. */
const PATCHING = 'openai/gpt-5';

test('what the real engine does shows as steps, and what it writes as cards', async () => {
  const profile = temporaryFolder();
  const file = join(profile, 'work', 'a.txt');
  const patchText = '*** Begin Patch\n*** Add File: b.txt\n+one\n*** End Patch';
  const patching = STAND_IN_MODELS.slice(0, 1).map(model => ({ ...model, id: PATCHING }));
  await using router = await startStandInRouter({
    models: [...STAND_IN_MODELS, ...patching],
    script: taskScript([
      [{ call: 'write', with: { filePath: file, content: 'one\ntwo\n' } }],
      [{ call: 'bash', with: { command: 'echo hi; exit 3', description: 'Greet' } }],
      [{ call: 'bash', with: { command: 'echo begun; sleep 60', timeout: 5000 } }],
      [{ call: 'bash', with: { command: 'seq 100000', description: 'Count' } }],
      [{ call: 'list', with: { path: profile } }],
      [{ say: 'Done' }],
      [{ call: 'apply_patch', with: { patchText } }],
      [{ say: 'Done' }],
    ]),
  });
  const settings = { ...SETTINGS, modelId: LARGE };
  const models = [LARGE, PATCHING].map(id => ({ ...MODEL, id }));
  const config = buildConfig(
    configInput({ routerOrigin: router.url, models, settings, liveSettings: false }),
  );
  const routerKey = router.issueKey().key;
  await using engine = await startTestEngine({ config, profile, routerKey });
  const { client, directory } = engine;
  const { data: session } = await client.session.create({ directory });
  const sessionID = session?.id ?? '';
  for (const modelID of [LARGE, PATCHING]) {
    const model = { providerID: PROVIDER_ID, modelID };
    const parts = [{ type: 'text' as const, text: 'Go' }];
    await client.session.prompt({ sessionID, directory, agent: 'verdal', model, parts });
  }
  const { data: messages = [] } = await client.session.messages({ sessionID, directory });
  const calls = messages
    .flatMap(({ parts }) => parts.map(enginePart))
    .filter(part => part.type === 'tool');
  const context = { hostPath: (path: string) => path };
  const [written, failed, timedOut, long, unavailable, patched] = calls.map(call => ({
    ...mapToolPart(call, context),
    cards: filesFromTool(call, context, new Set()),
  }));
  expect(written).toMatchObject({
    title: 'Создал a.txt',
    titleLabel: { code: 'write.create_file.finished', value: 'a.txt' },
    details: { diff: '@@ -0,0 +1,2 @@\n+one\n+two', created: true, files: [file] },
    cards: [{ path: file, change: 'created' }],
  });
  expect(failed).toMatchObject({ title: 'Greet', details: { output: 'hi\n', exitCode: 3 } });
  expect(timedOut).toMatchObject({
    titleLabel: { code: 'shell.stopped' },
    details: { output: 'begun\n\nКоманда остановлена по времени.', stopped: true },
  });
  expect(long?.details.output).toMatch(/^tool-output-truncated\n\n\d+\n/);
  expect(unavailable).toMatchObject({
    status: 'error',
    titleLabel: { code: 'read.directory_any.finished' },
    details: { error: expect.stringMatching(/unavailable tool 'list'\.$/) },
  });
  expect(patched).toMatchObject({
    title: 'Создал b.txt',
    details: { diff: '@@ -0,0 +1,1 @@\n+one', created: true },
    cards: [{ path: join(profile, 'work', 'b.txt'), change: 'created' }],
  });
});
