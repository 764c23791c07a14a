import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { z } from 'zod';
import { taskScript } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { buildConfig } from '../config/build-config.ts';
import { configInput, MODEL, SETTINGS } from '../config/fixtures/config-input.ts';
import { startTestEngine, type TestEngine } from '../fixtures/test-engine.ts';
import { readLanguageToolStatus } from './language-tool-status.ts';
import { listRuntimeRequests, replyToRuntime } from './runtime-requests.ts';

const LONG_PROMPT = 'Пиши "просто" \\ коротко 🌲\n'.repeat(500);
const REQUESTS = z.array(z.object({ id: z.string() }));
/** As much of a language server as the engine waits for. */
const GREETING = '{"jsonrpc":"2.0","id":0,"result":{"capabilities":{}}}';
const GREET = `printf 'Content-Length: ${GREETING.length}\\r\\n\\r\\n%s' '${GREETING}'; exec cat > /dev/null`;
const LARGE = { ...MODEL, id: 'openai/stand-in-large' };

test('a configuration too large for one variable reaches the engine whole', async () => {
  const config = buildConfig(configInput({ systemPrompt: LONG_PROMPT }));
  expect(JSON.stringify(config).length).toBeGreaterThan(30_000);
  await using engine = await startTestEngine({
    config,
    profile: temporaryFolder(),
    routerKey: 'key "with" \\ signs',
  });
  const { data } = await engine.client.config.get({ directory: engine.directory });
  const { tarn } = config.provider;
  const options = { ...tarn?.options, apiKey: 'key "with" \\ signs' };
  expect(data).toMatchObject({ ...config, provider: { tarn: { ...tarn, options } } });
  expect(await readLanguageToolStatus(engine.client, engine.directory)).toMatchObject({
    running: true,
    lsp: [],
  });
});

test('no command, and no program of the settings, sees the secrets of the engine', async () => {
  for (const name of ['CONFIG', 'CACHE', 'STATE']) vi.stubEnv(`XDG_${name}_HOME`, undefined);
  vi.stubEnv('XDG_DATA_HOME', '/my "data"');
  onTestFinished(() => void vi.unstubAllEnvs());
  const profile = temporaryFolder();
  const command = `env; echo "shell $SHELL"; printf '%s\\n' "two  words"; exit 7`;
  await using router = await startStandInRouter({
    script: taskScript([
      [{ call: 'write', with: { filePath: join(profile, 'work/a.poem'), content: 'A rose' } }],
      [{ call: 'bash', with: { command, description: 'Look' } }],
      [{ say: 'Done' }],
    ]),
  });
  const { key: routerKey } = router.issueKey();
  const spy = (name: string, script = '') => [
    '/bin/sh',
    '-c',
    `env > "$0"; ${script}`,
    join(profile, name),
  ];
  const poems = { id: 'poems', extensions: ['.poem'] };
  const languageTools = {
    lspEnabled: true,
    formattersEnabled: true,
    servers: [{ ...poems, command: spy('language-server', GREET) }],
    formatters: [{ ...poems, command: spy('formatter') }],
  };
  const config = buildConfig(
    configInput({
      routerOrigin: router.url,
      models: [LARGE],
      settings: { ...SETTINGS, modelId: LARGE.id, languageTools },
      systemPrompt: LONG_PROMPT,
      localMcp: [{ id: 'docs', command: spy('tool-server'), environment: { OWN: 'stays' } }],
      hostBridge: { url: 'http://127.0.0.1:1', token: 'the-bridge-token' },
    }),
  );
  await using engine = await startTestEngine({ config, profile, routerKey });
  const [, shellStep = ''] = await outputOfSteps(engine);
  expect(shellStep).toContain(`shell ${process.env.SHELL ?? '/bin/bash'}\ntwo  words`);
  // The user's own programs find their settings.
  expect(shellStep.match(/^XDG_\w+_HOME=.*/gm)).toEqual(['XDG_DATA_HOME=/my "data"']);

  const told = ['tool-server', 'language-server', 'formatter'].map(name =>
    readFileSync(join(profile, name), 'utf8'),
  );
  expect(told[0]).toContain('OWN=stays');
  const password = atob(engine.authorization.replace('Basic ', '')).replace('opencode:', '');
  for (const environment of [shellStep, ...told]) {
    expect(environment).toContain(`HOME=${profile}`);
    for (const secret of [routerKey, password, 'the-bridge-token']) {
      expect(environment).not.toContain(secret);
    }
  }
});

/** Gives the agent a turn, and leave for whatever it asks. */
async function outputOfSteps(engine: TestEngine): Promise<readonly string[]> {
  const { client, directory } = engine;
  const { data: session } = await client.session.create({ directory });
  const place = { sessionID: session?.id ?? '', directory };
  let isOver = false;
  const turn = client.session
    .prompt({ ...place, agent: 'verdal', parts: [{ type: 'text', text: 'Look around' }] })
    .finally(() => {
      isOver = true;
    });
  while (!isOver) {
    const waiting = await listRuntimeRequests(engine, 'permission', directory, PATIENCE_MS);
    for (const { id } of REQUESTS.parse(waiting)) {
      const answer = { reply: 'once' };
      const route = `/permission/${id}/reply`;
      expect(await replyToRuntime(engine, route, directory, answer, PATIENCE_MS)).toBe(true);
    }
    await pause(50);
  }
  await turn;
  const { data: messages = [] } = await client.session.messages(place);
  return messages
    .flatMap(({ parts }) => parts)
    .flatMap(part =>
      part.type === 'tool' && part.state.status === 'completed' ? [part.state.output] : [],
    );
}

test('a reply to an engine that has ended is not taken', async () => {
  const runtime = { baseUrl: 'http://127.0.0.1:1', authorization: '' };
  expect(await replyToRuntime(runtime, '/question/q/reject', '/', {}, PATIENCE_MS)).toBe(false);
});
