import { chmodSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { chat } from '../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import { startTestServer } from '../../../../test/support/servers/stand-in-server.ts';
import { testVault } from '../../../../test/support/sign-in-device.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { isRecord } from '../../../shared/unknown-values.ts';
import { FileAccess } from '../../services/files/file-access.ts';
import { RemoteConnections } from '../../services/servers/connections/remote-connections.ts';
import { ProjectFilesService } from '../../services/servers/projects/project-files-service.ts';
import { ProjectHomes } from '../../services/servers/projects/project-homes.ts';
import { createSettings } from '../settings/create-settings.ts';
import { createRemoteProjects } from './create-remote-projects.ts';

const MIB = 1024 ** 2;

test('a folder is copied once, an upload that was cut sends only the rest, and the work comes back', async () => {
  const { server, id, start, asked, puts } = await connected();
  const folder = projectFolder({
    'notes.md': 'first',
    'copy/notes.md': 'first',
    'empty.txt': '',
    'run.sh': '#!/bin/sh',
    'large.bin': 'x'.repeat(2.5 * MIB),
    '.env': 'SECRET=1',
    'node_modules/a/index.js': '1',
  });
  chmodSync(join(folder, 'run.sh'), 0o755);
  const task = taskOn(id, { folders: [{ path: folder, mode: 'rw' }] });

  // The answer to the second part of the large file is lost.
  let large = 0;
  server.onRequest(({ body }) => {
    const { operation, payload } = JSON.parse(body.toString());
    if (operation !== 'projects.put') return;
    puts.push(payload.offset);
    if (payload.data.length > 1000) large += 1;
    if (large === 2) server.cause({ operation, what: 'lost' });
  });
  await expect(start().prepare(task, 'create_1')).rejects.toThrow('remote-connection-failed');
  expect(asked).toEqual([folder]);

  puts.length = 0;
  const restarted = start();
  const prepared = await restarted.prepare(task, 'create_1');
  expect(puts.filter(offset => offset > 0)).toEqual([2 * MIB]);
  expect(asked).toHaveLength(1);
  const target = {
    kind: 'remote',
    connectionId: id,
    directory: expect.stringMatching(/workspace$/),
  };
  expect(prepared).toMatchObject({ projectPath: folder, folders: [], executionTarget: target });

  // A second chat finds the project there.
  puts.length = 0;
  expect(await restarted.prepare(task, 'create_2')).toEqual(prepared);
  expect([puts, asked]).toEqual([[], [folder]]);
  await expect(
    restarted.prepare({ ...task, executionTarget: { kind: 'local' } }, ''),
  ).rejects.toThrow('project-home-is-remote');

  const { executionTarget } = prepared;
  if (executionTarget?.kind !== 'remote') throw new Error('not on the server');
  const files = new ProjectFilesService(restarted.connections, restarted.store);
  const { directory } = executionTarget;
  await files.mutate(id, directory, { kind: 'write', path: 'new/answer.md', text: 'Größe' });
  await expect(restarted.download(id, directory, folder)).rejects.toThrow('overwrite-refused');
  const parent = temporaryFolder();
  const copy = await restarted.download(id, directory, parent);
  expect(dirname(copy)).toBe(parent);
  const expected = contentsOf(folder);
  for (const left of ['.env', 'node_modules/a/index.js']) delete expected[left];
  expect(contentsOf(copy)).toEqual({ ...expected, 'new/answer.md': 'Größe' });
  expect(statSync(join(copy, 'run.sh')).mode & 0o777).toBe(0o700);
  expect(statSync(join(copy, 'notes.md')).mode & 0o777).toBe(0o600);
});

test('nothing leaves this computer that the user refuses, or that a task works on', async () => {
  const { id, start, answers, puts } = await connected();
  const folder = projectFolder({ 'a.md': 'a' });
  const task = taskOn(id, { projectPath: folder });
  const projects = start();
  answers.push(1);
  await expect(projects.prepare(task, 'one')).rejects.toThrow('project-copy-cancelled');
  const busy = chat('busy', { status: 'running', folder: join(folder, 'inside') });
  projects.store.putChat(busy, null);
  await expect(projects.prepare(task, 'one')).rejects.toThrow('project-local-task-still-running');
  projects.store.putChat({ ...busy, status: 'idle' }, null);
  expect(puts).toEqual([]);
  // It is still an ordinary folder of this computer.
  const local = { ...task, executionTarget: { kind: 'local' } } as const;
  expect(await projects.prepare(local, '')).toBe(local);

  const [one, other] = await Promise.all([
    projects.prepare(task, 'one'),
    projects.prepare(task, 'other'),
  ]);
  expect(one).toEqual(other);
  expect(await projects.listed()).toMatchObject([{ path: folder, remote: { connectionId: id } }]);
  projects.forgetConnection(id);
  expect(await projects.prepare(local, '')).toBe(local);
});

test('a further folder whose copy was withdrawn on its way is copied anew', async () => {
  const { server, id, start } = await connected();
  const further = { path: projectFolder({ 'a.md': 'a' }), mode: 'ro' } as const;
  const task = taskOn(id, { projectPath: projectFolder({}), folders: [further] });
  const projects = start();
  server.cause({ operation: 'projects.put', what: 'lost' });
  await expect(projects.prepare(task, 'one')).rejects.toThrow('remote-connection-failed');
  for (const grant of projects.transfers.list()) projects.transfers.revoke(grant.id);
  await expect(projects.prepare(task, 'one')).rejects.toThrow('local-transfer-grant-expired');
  expect(await projects.prepare(task, 'one')).toMatchObject({ folders: [] });
});

async function connected() {
  const server = await startTestServer();
  const { store } = openedStore();
  const connections = new RemoteConnections(store, testVault());
  onTestFinished(() => connections.close());
  const { id } = await connections.add(server.input);
  const [userData, root] = [temporaryFolder(), '/tmp'];
  const asked: string[] = [];
  /** What the user presses in the next dialogs; by default they agree. */
  const answers: number[] = [];
  const puts: number[] = [];
  server.onRequest(({ body }) => {
    const told: unknown = JSON.parse(body.toString());
    if (isRecord(told) && told.operation === 'projects.put') puts.push(0);
  });

  /** The services as they are after a start of the application. */
  const start = () => {
    const platform = {
      ...({ os: 'linux', packaged: true, setTheme() {}, launchAtLogin() {} } as const),
      messageBox: async ({ detail = '' }) => {
        asked.push(detail.split('\n')[0] ?? '');
        return answers.shift() ?? 0;
      },
    };
    const settings = createSettings(platform, store);
    const projectFiles = new ProjectFilesService(connections, store);
    const { remoteProjects, transfers } = createRemoteProjects(
      {
        platform,
        settings,
        store,
        userData,
        access: new FileAccess({ grants: () => [root], workRoot: userData }),
        projectHomes: new ProjectHomes(store),
      },
      { remoteConnections: connections, projectFiles, ownsDirectory: () => false },
    );
    return Object.assign(remoteProjects, {
      store,
      connections,
      transfers,
      listed: async () => settings.doc.projects,
    });
  };
  return { server, id, start, asked, answers, puts };
}

function taskOn(connectionId: string, fields: Partial<TaskSettings>): TaskSettings {
  const directory = '/var/lib/tarn-verdal/projects';
  const executionTarget = { kind: 'remote', connectionId, directory } as const;
  return { ...DEFAULT_TASK_SETTINGS, ...fields, executionTarget };
}

function projectFolder(files: Readonly<Record<string, string>>): string {
  const folder = temporaryFolder();
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), content);
  }
  return folder;
}

function contentsOf(folder: string): Record<string, string> {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
  return Object.fromEntries(
    entries
      .filter(entry => entry.isFile())
      .map(entry => join(entry.parentPath, entry.name))
      .map(file => [file.slice(folder.length + 1), readFileSync(file, 'utf8')]),
  );
}
