import { hash } from 'node:crypto';
import { lstatSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ModelAnswer, ModelRequest } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { shell } from '../../../../../test/support/agent/asking-agent.ts';
import { startTestAgent, type TestAgent } from '../../../../../test/support/agent/test-agent.ts';
import { disposableFolder } from '../../../../../test/support/disposable-folder.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { closeGitWorker } from '../../git-worker/git-worker.ts';
import { readUndo, writeUndo } from './undo-record.ts';

const resources = new AsyncDisposableStack();
const answers: ModelAnswer[] = [];
let profile: string;
let start: () => Promise<TestAgent>;

beforeAll(async () => {
  const router = resources.use(await startStandInRouter({ script: scripted }));
  profile = resources.use(disposableFolder()).path;
  start = () => startTestAgent({ router, profile });
});

afterAll(async () => {
  await resources.disposeAsync();
  await closeGitWorker();
});

test.each([
  ['without isolation', 'none'],
  ['in the sandbox', 'process'],
] as const)(
  'requests are undone one after the other, and all comes back: %s',
  async (_, isolation) => {
    await using agent = await start();
    const { service, store } = agent;
    const folder = temporaryFolder();
    writeFileSync(join(folder, 'plan.md'), 'first', { mode: 0o640 });
    writeFileSync(join(folder, 'old.md'), 'old', { mode: 0o600 });
    const { id } = agent.newChat({ isolation, folders: [{ path: folder, mode: 'rw' }] });
    const states = [stateOf(folder)];
    for (const command of [
      `cd ${folder} && echo second > plan.md && rm old.md && mkdir new && echo new > new/file`,
      `cd ${folder} && echo third > plan.md && echo more > new/more`,
    ]) {
      answers.push([shell(command)], [{ say: 'Done' }]);
      await service.send(id, command);
      await agent.reached(id, 'done');
      states.push(stateOf(folder));
    }
    const requests = store.listMessages(id).flatMap(({ role, id }) => (role === 'user' ? id : []));
    const [first = '', second = ''] = requests;

    expect(await service.revertPreview(id, first)).toEqual({
      recorded: true,
      unrecorded: [],
      files: expect.arrayContaining([
        { path: join(folder, 'plan.md'), kind: 'modified' },
        { path: join(folder, 'old.md'), kind: 'deleted' },
        { path: join(folder, 'new/file'), kind: 'added' },
      ]),
    });
    expect(await service.revert(id, second)).toEqual([]);
    expect([stateOf(folder), store.getChat(id)?.revertedFrom]).toEqual([states[1], second]);
    expect(await service.revert(id, first)).toEqual([]);
    expect([stateOf(folder), store.getChat(id)?.revertedFrom]).toEqual([states[0], first]);
    // The engine would drop for it what can still come back.
    expect(await service.appNotice(id, 'A server has stopped')).toBe(false);
    expect(await service.unrevert(id)).toEqual([]);
    expect([stateOf(folder), store.getChat(id)?.revertedFrom]).toEqual([states[2], null]);
    await expect(service.revert(id, 'unknown')).rejects.toThrow('unknown message');

    const { folders } = await service.taskChanges(id);
    expect(folders.find(({ root }) => root === folder)?.changes).toContainEqual({
      ...{ path: 'plan.md', status: 'modified', binary: false, additions: 1, deletions: 1 },
    });
    expect((await service.taskDiff(id, folder, 'plan.md')).hunks[0]?.lines).toMatchObject([
      { kind: 'del', text: 'first' },
      { kind: 'add', text: 'third' },
    ]);

    // What the user has written since the undo is not replaced.
    await service.revert(id, first);
    writeFileSync(join(folder, 'plan.md'), 'mine');
    expect(await service.unrevert(id)).toEqual([join(folder, 'plan.md')]);
    expect(readFileSync(join(folder, 'plan.md'), 'utf8')).toBe('mine');

    await service.revert(id, second);
    answers.push([{ say: 'Hello' }]);
    await service.send(id, 'Another way');
    await agent.reached(id, 'done');
    expect([store.getChat(id)?.revertedFrom, readUndo(store, id)]).toEqual([null, null]);
    const asked = store.listMessages(id).flatMap(said => (said.role === 'user' ? said.text : []));
    expect(asked).toEqual([expect.stringContaining('second'), 'Another way']);
    await service.purge(id);
    expect(readdirSync(join(profile, 'snapshots'))).toEqual([]);
  },
);

test('a conversation is also undone where another engine has taken it over', async () => {
  await using agent = await start();
  const { service, store } = agent;
  const { id, settings } = agent.newChat();
  const say = async (text: string) => {
    answers.push([{ say: 'Yes' }]);
    await service.send(id, text);
    await agent.reached(id, 'done');
  };
  await say('One');
  await say('Two');
  const second = store.listMessages(id)[2]?.id ?? '';
  await service.updateSettings(id, { ...settings, isolation: 'process' });
  await service.revert(id, second);
  expect(store.getChat(id)?.revertedFrom).toBe(second);
  await service.unrevert(id);
  expect(store.getChat(id)?.revertedFrom).toBeNull();
  await service.revert(id, second);
  await say('Three');
  const asked = store.listMessages(id).flatMap(said => (said.role === 'user' ? said.text : []));
  expect(asked).toEqual(['One', 'Three']);
});

test.each(['undo', 'redo'] as const)(
  'the %s that a sudden end cut off is finished at the next start',
  async underWay => {
    const folder = temporaryFolder();
    const file = join(folder, 'file');
    writeFileSync(file, 'before');
    let id: string;
    {
      await using agent = await start();
      const { service, store } = agent;
      id = agent.newChat({ folders: [{ path: folder, mode: 'rw' }] }).id;
      answers.push([shell(`echo after > ${file}`)], [{ say: 'Done' }]);
      await service.send(id, 'Go');
      await agent.reached(id, 'done');
      await service.revert(id, store.listMessages(id)[0]?.id ?? '');
      const record = readUndo(store, id);
      // As after a sudden end, before any file was put back.
      if (record) writeUndo(store, id, { ...record, underWay });
      if (underWay === 'undo') writeFileSync(file, 'after\n');
    }
    await using agent = await start();
    await expect.poll(() => readUndo(agent.store, id)?.underWay ?? null).toBe(null);
    expect(readFileSync(file, 'utf8')).toBe(underWay === 'undo' ? 'before' : 'after\n');
    expect(Boolean(agent.store.getChat(id)?.revertedFrom)).toBe(underWay === 'undo');
  },
);

function scripted({ tools }: ModelRequest): ModelAnswer {
  // Engines also ask for a title, without offering tools.
  return (tools.length > 0 && answers.shift()) || [{ say: 'Task' }];
}

function stateOf(folder: string): Record<string, string> {
  const state: Record<string, string> = {};
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    const path = join(folder, name);
    const stats = lstatSync(path);
    const digest = stats.isFile() && hash('sha256', readFileSync(path));
    state[name] = `${stats.mode.toString(8)} ${digest}`;
  }
  return state;
}
