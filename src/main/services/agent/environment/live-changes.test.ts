import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { startTestEnvironment } from '../../../../../test/support/agent/test-environment.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import type { ToolkitState } from '../../documents/document-kit.ts';
import type { AgentOptions, DocumentsKit } from '../agent-options.ts';
import { connectorServer } from './fixtures/connector-server.ts';
import type { RunningEnvironment } from './running-environment.ts';

const { tools } = DEFAULT_TASK_SETTINGS;

test('every chat has the connectors of its own settings, and none once they are disconnected', async () => {
  const notes = await connectorServer();
  const connectors = [notes.connector];
  const computer = await computerWithAgents(temporaryFolder(), { connectors: () => connectors });
  const { environment, context } = computer;
  const using = computer.chat({ tools: { ...tools, connectors: ['notes'] } });
  const without = computer.chat();
  const env = await environment.ensure(using.settings, using.id);
  const state = (chat: { readonly id: string }) =>
    statusOf(computer, env, chat.id, 'connector_notes');

  await environment.ensure(using.settings, using.id);
  await environment.ensure(without.settings, without.id);
  expect(await Promise.all([state(using), state(without)])).toEqual(['connected', 'disabled']);
  const add = vi.spyOn(env.runtime.client.mcp, 'add');
  const remove = vi.spyOn(env.runtime.client.mcp, 'disconnect');
  await environment.ensure(using.settings, using.id);
  expect([add.mock.calls, remove.mock.calls]).toEqual([[], []]);

  await notes.stop();
  await expect(environment.applyLive(env, using.settings, without.id)).rejects.toThrow(
    'agent-tool-connect-failed: connector_notes',
  );
  // A task begins without it.
  await environment.ensure(using.settings, without.id);
  await notes.start();
  await environment.applyLive(env, using.settings, without.id);
  expect(await state(without)).toBe('connected');

  await environment.disconnectConnector('notes', () => false);
  expect(await state(using)).toBe('connected');
  await environment.disconnectConnector('notes');
  expect(await Promise.all([state(using), state(without)])).toEqual(['disabled', 'disabled']);
  expect(context.env).toBe(env);
});

test('documents tools join the chats at work once they are ready, and follow their folders', async () => {
  const profile = temporaryFolder();
  const kit = documentsKit(profile);
  const computer = await computerWithAgents(profile, { documents: kit.documents });
  const { environment, context } = computer;
  const chat = computer.chat({}, 'running');
  const late = computer.chat();
  computer.chat();
  const env = await environment.ensure(chat.settings, chat.id);
  const state = ({ id }: { readonly id: string }) => statusOf(computer, env, id, 'docs');
  expect(await state(chat)).toBeUndefined();

  kit.finish();
  await expect.poll(() => state(chat)).toBe('connected');
  expect([...env.dirs.keys()]).toEqual([chat.id]);

  // The server does not answer: the task begins without it, and gets it with the next change.
  kit.hang(true);
  await environment.ensure(late.settings, late.id);
  expect(await state(late)).not.toBe('connected');
  kit.hang(false);
  const folders = [{ path: profile, mode: 'ro' }] as const;
  await environment.applyLive(env, { ...late.settings, folders }, late.id);
  expect(await state(late)).toBe('connected');
  expect(env.driver.guestPath(join(profile, 'notes.txt'))).not.toBeNull();
  expect(context.env).toBe(env);
});

type Computer = Awaited<ReturnType<typeof startTestEnvironment>>;

/** What the engine says of the tool server in the chat's folder. */
async function statusOf(
  { prompt }: Computer,
  env: RunningEnvironment,
  chatId: string,
  server: string,
): Promise<string | undefined> {
  const directory = await prompt.directoryOf(env, chatId);
  const { data } = await env.runtime.client.mcp.status({ directory });
  return data?.[server]?.status;
}

async function computerWithAgents(profile: string, changes: Partial<AgentOptions>) {
  const router = await startStandInRouter();
  const computer = await startTestEnvironment({ router, profile, changes });
  onTestFinished(async () => {
    await computer[Symbol.asyncDispose]();
    await router[Symbol.asyncDispose]();
  });
  return computer;
}

/** A kit that gets ready late, with a server that can be made to hang. */
function documentsKit(folder: string) {
  const listeners = new Set<(state: ToolkitState) => void>();
  const [program, hanging] = [join(folder, 'python.mjs'), join(folder, 'hanging')];
  const module = (name: string) => JSON.stringify(import.meta.resolve(name));
  const source = [
    `#!${process.execPath}`,
    "import { existsSync } from 'node:fs';",
    `import { McpServer } from ${module('@modelcontextprotocol/sdk/server/mcp.js')};`,
    `import { StdioServerTransport } from ${module('@modelcontextprotocol/sdk/server/stdio.js')};`,
    `if (existsSync(${JSON.stringify(hanging)})) await new Promise(() => setInterval(() => {}, 1000));`,
    "const server = new McpServer({ name: 'docs', version: '1' });",
    "server.registerTool('read', {}, async () => ({ content: [] }));",
    'await server.connect(new StdioServerTransport());',
  ];
  writeFileSync(program, source.join('\n'), { mode: 0o755 });
  const kit = { id: 'kit', python: program, binDir: folder, soffice: null };
  let state: ToolkitState = { kind: 'absent' };
  const documents: DocumentsKit = {
    binDir: folder,
    current: () => (state.kind === 'ready' ? state.kit : null),
    status: () => state,
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    prepareRoot: async () => {},
    ensure: async () => kit,
    skillFiles: async () => [],
  };
  return {
    documents,
    finish() {
      state = { kind: 'ready', kit };
      for (const listener of listeners) listener(state);
    },
    hang: (isHanging: boolean) =>
      isHanging ? writeFileSync(hanging, '') : rmSync(hanging, { force: true }),
  };
}
