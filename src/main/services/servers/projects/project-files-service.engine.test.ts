import { execFileSync } from 'node:child_process';
import { existsSync, writeFileSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { startTestServer } from '../../../../../test/support/servers/stand-in-server.ts';
import { testVault } from '../../../../../test/support/sign-in-device.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { RemoteConnections } from '../connections/remote-connections.ts';
import { EMPTY_SNAPSHOT } from '../transfers/snapshot-source.ts';
import { ProjectFilesService } from './project-files-service.ts';

const UPLOAD = {
  ...({ requestId: 'upload', label: 'Notes', kind: 'workspace' } as const),
  initializeGit: true,
};

test('a change is made once, whatever becomes of its answer, and git tells of it', async () => {
  const { server, folder, id, start } = await connected();
  const files = start();
  const { directory } = await files.upload(id, 'notes', EMPTY_SNAPSHOT, UPLOAD);
  const path = 'a b/ü.md';
  await files.mutate(id, directory, { kind: 'write', path, text: 'один\nдва\n' });
  const change = { path, status: 'untracked', additions: 0, deletions: 0, binary: false };
  expect(await files.gitStatus(id, directory)).toMatchObject({ branch: 'main', changes: [change] });

  // The answer is lost, and the application ends.
  const commit = { kind: 'commit', paths: [path], message: 'Count' } as const;
  server.cause({ operation: 'projects.mutation', what: 'lost' });
  await expect(files.mutate(id, directory, commit)).rejects.toThrow('remote-connection-failed');
  files.close();
  const later = start();
  const [{ oid }, same] = await Promise.all([
    later.mutate(id, directory, commit),
    later.mutate(id, directory, commit),
  ]);
  expect(same).toEqual({ oid });
  const workspace = `${folder}/projects/notes/workspace`;
  const log = execFileSync('git', ['log', '--format=%H %s'], { cwd: workspace, encoding: 'utf8' });
  expect(log.split('\n')).toEqual([`${oid} Count`, expect.stringContaining('Copied'), '']);

  // One that never arrived is told, and keeps no other from being made.
  server.cause({ operation: 'projects.mutation', what: 'html' });
  const branch = { kind: 'branch', branch: 'next', base: null } as const;
  await expect(later.mutate(id, directory, branch)).rejects.toThrow('features-unavailable');
  await expect(later.mutate(id, directory, branch)).rejects.toThrow('mutation-not-received');
  expect(await later.mutate(id, directory, branch)).toEqual({ switched: 'next' });
  await expect(later.mutate(id, directory, branch)).rejects.toThrow('project-git-branch-exists');
  await expect(later.mutate(id, directory, { kind: 'push' })).rejects.toThrow('push-no-remote');
  expect(await later.gitBranches(id, directory)).toMatchObject({
    current: 'next',
    branches: ['main', 'next'],
  });
  await later.mutate(id, directory, { kind: 'write', path, text: 'один\n' });
  expect(await later.gitDiff(id, directory, path)).toMatchObject({
    before: 'один\nдва\n',
    after: 'один\n',
  });
});

test('a change whose answer was lost is not taken for one that is wanted after later work', async () => {
  const { server, folder, id, start } = await connected();
  const files = start();
  const { directory } = await files.upload(id, 'notes', EMPTY_SNAPSHOT, UPLOAD);
  const [path, file] = ['a.md', `${folder}/projects/notes/workspace/a.md`];
  const lost = { operation: 'projects.mutation', what: 'lost' } as const;
  writeFileSync(file, 'one');
  const commit = { kind: 'commit', paths: [path], message: 'Save' } as const;
  server.cause(lost);
  await expect(files.mutate(id, directory, commit)).rejects.toThrow('remote-connection-failed');
  writeFileSync(file, 'two');
  await files.mutate(id, directory, commit);
  expect(await files.gitStatus(id, directory)).toMatchObject({ changes: [] });

  const removal = { kind: 'remove', path } as const;
  server.cause(lost);
  await expect(files.mutate(id, directory, removal)).rejects.toThrow('remote-connection-failed');
  const turn = { directory, ownerId: 'one', sessionId: 'one', messageId: 'one' };
  const lease = await files.acquire(id, turn);
  writeFileSync(file, 'three');
  await files.release(id, lease);
  await files.mutate(id, directory, removal);
  expect(existsSync(file)).toBe(false);
});

test('one turn works in a project at a time, and nobody changes it meanwhile', async () => {
  const { id, start } = await connected();
  const files = start();
  const { directory } = await files.upload(id, 'notes', EMPTY_SNAPSHOT, UPLOAD);
  const turn = (name: string) => ({ directory, ownerId: name, sessionId: name, messageId: name });
  const lease = await files.acquire(id, turn('one'));
  expect(await files.acquire(id, turn('one'))).toEqual(lease);
  await expect(files.acquire(id, turn('two'))).rejects.toMatchObject({ code: 'project-busy' });
  const write = { kind: 'write', path: 'a', text: 'a' } as const;
  await expect(files.mutate(id, directory, write)).rejects.toThrow('project-busy');
  expect(await files.status(id, directory)).toMatchObject({ owner: lease, available: false });
  await files.release(id, lease);
  expect(await files.acquire(id, turn('two'))).toMatchObject({ generation: lease.generation + 1 });
});

test('what a server tells wrongly is believed by nobody', async () => {
  const { server, id, start } = await connected();
  const files = start();
  const released: unknown[] = [];
  server.onRequest(({ body }) => {
    const { operation, payload } = JSON.parse(body.toString());
    if (operation === 'projects.export.release') released.push(payload);
  });
  const elsewhere = { directory: '/etc/projects/notes/other' };
  server.cause({ operation: 'projects.commit', changed: told => ({ ...told, ...elsewhere }) });
  const upload = () => files.upload(id, 'notes', EMPTY_SNAPSHOT, UPLOAD);
  await expect(upload()).rejects.toThrow('project-location-mismatch');
  const { directory } = await upload();
  await files.mutate(id, directory, { kind: 'write', path: 'a.md', text: 'a' });

  server.cause({ operation: 'projects.list', changed: told => ({ ...told, next: 0 }) });
  await expect(files.list(id)).rejects.toThrow('project-list-limit');

  const download = async (requestId: string) => {
    const { manifest, readBlock } = await files.export(id, 'notes', { requestId });
    return readBlock(manifest.files[0]?.digest ?? '');
  };
  const path = '../../.bashrc';
  const outside = (told: { files: object[] }) => ({
    ...told,
    files: told.files.map(file => ({ ...file, path })),
  });
  server.cause({ operation: 'projects.export.manifest', changed: outside });
  await expect(download('one')).rejects.toThrow();
  const data = Buffer.from('b').toString('base64');
  server.cause({ operation: 'projects.export.read', changed: told => ({ ...told, data }) });
  await expect(download('two')).rejects.toThrow('project-export-chunk-mismatch');
  expect(released).toEqual([{ exportId: 'one' }, { exportId: 'two' }]);
  expect(Buffer.from(await download('three')).toString()).toBe('a');
});

test('what runs on a server that is removed ends, and nothing asked of it is kept', async () => {
  const { server, id, start, store } = await connected();
  const files = start();
  const { directory } = await files.upload(id, 'notes', EMPTY_SNAPSHOT, UPLOAD);
  const arrived = Promise.withResolvers<void>();
  const goesOn = Promise.withResolvers<void>();
  server.onRequest(() => arrived.resolve());
  server.cause({ operation: 'projects.mutation', until: goesOn.promise });
  const written = files.mutate(id, directory, { kind: 'write', path: 'a', text: 'a' });
  const outcome = expect(written).rejects.toThrow('remote-project-file-operation-cancelled');
  await arrived.promise;
  expect(store.getSetting('remoteProjectMutations', [])).toHaveLength(1);
  files.forgetConnection(id);
  goesOn.resolve();
  await outcome;
  expect(store.getSetting('remoteProjectMutations', [])).toEqual([]);
});

async function connected() {
  const folder = temporaryFolder();
  const server = await startTestServer({ folder });
  const { store } = openedStore();
  const connections = new RemoteConnections(store, testVault());
  onTestFinished(() => connections.close());
  const { id } = await connections.add(server.input);
  return { server, folder, id, store, start: () => new ProjectFilesService(connections, store) };
}
