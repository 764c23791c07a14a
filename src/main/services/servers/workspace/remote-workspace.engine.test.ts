import { execFileSync } from 'node:child_process';
import { hash } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { chatsOnServer } from '../../../../../test/support/servers/chats-on-server.ts';
import type { WorkspaceTextQuery } from '../../../../domain/ports/contracts/files.ts';
import { remoteWorkspacePath } from '../../../../domain/servers/remote-workspace-path.ts';
import { closeGitWorker } from '../../git-worker/git-worker.ts';
import { replaceOnServer, searchOnServer } from '../../text-search/search-on-server.ts';
import { ProjectFilesService } from '../projects/project-files-service.ts';
import { RemoteRepository } from './remote-repository.ts';
import { RemoteWorkspaceService } from './remote-workspace-service.ts';

const PNG = Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex');

test('files of a server are read and written byte for byte, and found, moved and shown', async () => {
  const { workspace, folder, at } = await served('opencode');
  const text = '\ufeff  first\r\n\tпривет\n\n';
  mkdirSync(join(folder, 'a b'));
  writeFileSync(join(folder, 'a b/50%#?.md'), text);
  writeFileSync(join(folder, 'latin.txt'), Buffer.of(0x61, 0xe9, 0x0a));
  writeFileSync(join(folder, 'дом.png'), PNG);
  const before = digestOf(join(folder, 'a b/50%#?.md'));

  const [file] = await workspace.list(at('a b'));
  expect(file).toMatchObject({ name: '50%#?.md', kind: 'file', path: at('a b/50%#?.md') });
  const size = Buffer.byteLength(text);
  expect(await workspace.read(at('a b/50%#?.md'))).toEqual({
    ...{ kind: 'text', text, size, truncated: false },
  });
  await workspace.write(at('a b/50%#?.md'), text);
  expect(digestOf(join(folder, 'a b/50%#?.md'))).toBe(before);
  expect(await workspace.read(at('latin.txt'))).toEqual({ kind: 'binary', size: 3 });
  await expect(workspace.read(at('missing'))).rejects.toThrow('remote-file-unavailable');
  expect(await workspace.bytes(at('missing'))).toBeNull();

  expect(await workspace.find(at('a b'), '50')).toEqual([{ path: file?.path, rel: '50%#?.md' }]);
  expect(await workspace.rename(at('a b'), 'c')).toBe(at('c'));
  expect(await workspace.move(at('c/50%#?.md'), at(''))).toBe(at('50%#?.md'));
  await expect(workspace.move(at('c'), at('c'))).rejects.toThrow('file-entry-into-itself');
  await expect(workspace.remove(at(''))).rejects.toThrow('file-entry-protected');

  const name = Buffer.from(at('дом.png')).toString('base64url');
  const shown = await workspace.fileProtocol(`tarn-file://remote/${name}?v=2`);
  expect([shown.status, shown.headers.get('content-type')]).toEqual([200, 'image/png']);
  expect(Buffer.from(await shown.arrayBuffer())).toEqual(PNG);
  const secret = Buffer.from(at('latin.txt')).toString('base64url');
  const refused = [`${name}?v=02`, `${name}?v=1&v=2`, `${name}#a`, `${name}=`, 'AAAA', secret];
  const answers = await Promise.all(
    refused.map(path => workspace.fileProtocol(`tarn-file://remote/${path}`)),
  );
  expect(answers.map(({ status }) => status)).toEqual([400, 400, 400, 403, 403, 415]);
});

test('a search in the files of a server sees what git tracks, and a replacement changes just that', async () => {
  const { workspace, folder, at, git } = await served('opencode');
  git('init');
  const files = {
    '.gitignore': 'made\n',
    'made/a.md': 'tea',
    'вкус/b.md': 'no\nTea, tea\n',
    'вкус/c.txt': 'tea',
    'latin.md': Buffer.of(0x74, 0x65, 0x61, 0xe9),
  };
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(join(folder, name, '..'), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  const query: WorkspaceTextQuery = {
    ...{ text: 'tea', caseSensitive: false, regexp: false, wholeWord: true },
    ...{ include: 'вкус/**, *.md', exclude: '*.txt' },
  };
  const found = await searchOnServer(workspace, at(''), query);
  expect(found).toMatchObject({
    files: [
      {
        path: at('вкус/b.md'),
        matches: [
          {
            line: 2,
            ranges: [
              [0, 3],
              [5, 8],
            ],
          },
        ],
      },
    ],
    truncated: false,
  });
  const chosen = [at('вкус/b.md'), at('latin.md'), remoteWorkspacePath('another', 'b.md')];
  expect(await replaceOnServer(workspace, at(''), chosen, query, 'милк')).toEqual({
    ...{ files: 1, replacements: 2, failed: chosen.slice(1) },
  });
  expect(readFileSync(join(folder, 'вкус/b.md'), 'utf8')).toBe('no\nмилк, милк\n');
  const few = { folders: 1, files: 1, parallel: 8, ms: 20_000 };
  expect(await searchOnServer(workspace, at(''), query, few)).toMatchObject({ truncated: true });
  await closeGitWorker();
});

test('the repository of a server is seen, committed and branched as git itself would', async () => {
  const { repository, workspace, folder, at, git } = await served('opencode');
  const root = at('');
  expect(await repository.changes(root)).toBeNull();
  recordAll(git);
  await workspace.write(at('a.md'), 'second\n');
  writeFileSync(join(folder, 'b.bin'), Buffer.of(0, 1));
  const [changed, added] = [{ path: 'a.md', status: 'modified' }, { path: 'b.bin' }];
  expect(await repository.changes(root)).toMatchObject({
    root,
    branch: 'main',
    changes: [changed, added],
  });
  expect(await repository.diff(root, 'a.md')).toMatchObject({
    hunks: [
      {
        lines: [
          { kind: 'del', text: 'first' },
          { kind: 'add', text: 'second' },
        ],
      },
    ],
  });
  expect(await repository.diff(root, 'b.bin')).toMatchObject({ binary: true, hunks: [] });

  const commit = await repository.commit(root, ['a.md', 'a.md'], '\n  Change it\nand more');
  expect(commit).toEqual({ oid: git('rev-parse', 'HEAD').trim(), summary: 'Change it' });
  expect(await repository.createBranch(root, 'next', null)).toMatchObject({ current: 'next' });
  expect(await repository.checkout(root, 'main')).toMatchObject({ branches: ['main', 'next'] });
  await expect(repository.commit(root, ['.git/config'], 'x')).rejects.toThrow('commit-path');
  await expect(repository.push(root)).rejects.toThrow('project-push-no-remote');
});

test.each(['opencode', 'supervisor'] as const)(
  'what a task has changed on a server (%s) is told file by file',
  async kind => {
    const bash = (command: string) => [{ call: 'bash', with: { command, description: 'Works' } }];
    const script = [bash('echo second > a.md; echo new > b.md'), [{ say: 'Done' }]];
    const { repository, workspace, chats, chatId, at, say } = await served(kind, script);
    await say(chatId, 'Change it');
    const changes = [
      { path: 'a.md', status: 'modified', additions: 1, deletions: 1 },
      { path: 'b.md', status: 'added', additions: 1, deletions: 0 },
    ];
    expect(await repository.taskChanges(chatId)).toMatchObject({
      recorded: true,
      folders: [{ root: at(''), changes }],
    });
    expect(await repository.diff(at(''), 'a.md')).toMatchObject({
      hunks: [
        {
          lines: [
            { kind: 'del', text: 'first' },
            { kind: 'add', text: 'second' },
          ],
        },
      ],
    });
    const [asked] = await chats.messages(chatId);
    await chats.revert(chatId, asked?.id ?? '');
    expect(await repository.taskChanges(chatId)).toMatchObject({ folders: [{ changes: [] }] });
    await chats.unrevert(chatId);
    expect(await repository.taskChanges(chatId)).toMatchObject({ folders: [{ changes }] });
    if (kind === 'opencode') return;
    expect(await repository.branches(at(''))).toBeNull();
    await expect(workspace.write(at('a.md'), 'x')).rejects.toThrow('action-unavailable');
  },
);

async function served(
  kind: 'opencode' | 'supervisor',
  script: Parameters<typeof chatsOnServer>[1] = [],
) {
  const place = await chatsOnServer(kind, script);
  const { store, connections, settings, say } = place;
  const { executionTarget } = settings();
  const directory = executionTarget?.kind === 'remote' ? executionTarget.directory : '';
  const folder = join(place.folder, 'projects', directory.split('/projects/')[1] ?? '');
  const git = (...args: readonly string[]) =>
    execFileSync('git', args, { cwd: folder, encoding: 'utf8', stdio: 'pipe' });
  // An engine looks only once whether there is a repository.
  if (kind === 'opencode' && script.length > 0) recordAll(git);
  const chats = place.start();
  const { id: chatId } = await chats.sessions.create(settings());
  const projectFiles = new ProjectFilesService(connections, store);
  const workspace = new RemoteWorkspaceService({
    ...{ authority: chats.authority, connections, projectFiles },
  });
  return {
    chats,
    chatId,
    say,
    workspace,
    repository: new RemoteRepository(workspace, projectFiles),
    /** On the disk of the server. */
    folder,
    at: (path: string) => remoteWorkspacePath(chatId, path),
    git,
  };
}

function recordAll(git: (...args: readonly string[]) => string): void {
  git('init', '--initial-branch=main');
  git('add', '--all');
  git('-c', 'user.name=A', '-c', 'user.email=a@b.test', 'commit', '--message=First');
}

function digestOf(file: string): string {
  return hash('sha256', readFileSync(file));
}
