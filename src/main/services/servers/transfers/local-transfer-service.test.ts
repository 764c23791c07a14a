import { execFileSync } from 'node:child_process';
import { linkSync, mkdirSync, readdirSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { whileSwapped } from '../../../../../test/support/swapped-folder.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { TransferManifest } from '../../../../domain/servers/transfer-manifest.ts';
import { LocalTransferService } from './local-transfer-service.ts';
import type { TransferRemote } from './managed-transfers.ts';
import { manifestDigest } from './snapshot-source.ts';

test('a copy holds the work, and neither secrets nor what lies outside', async () => {
  const outside = folderWith({ 'secret.txt': 'secret' });
  const folder = folderWith({
    'b/deep/file.md': 'same',
    'a.md': 'same',
    '.gitignore': 'x',
    'my.env': 'x',
    '.git/config': 'x',
    'b/node_modules/x.js': 'x',
    'b/.env.local': 'x',
    'server.PEM': 'x',
    '.tarn-old-x': 'x',
  });
  symlinkSync(outside, join(folder, 'link'));
  linkSync(join(outside, 'secret.txt'), join(folder, 'second-name'));
  execFileSync('mkfifo', [join(folder, 'pipe')]);
  const { transfers, blocks } = opened();
  const { id } = await transfers.grant('server', 'project', folder);
  const grant = await transfers.snapshot(id);
  const { manifest, readBlock } = transfers.snapshotSource(id, 'server');
  const paths = manifest.files.map(({ path }) => path);
  expect(paths).toEqual(['.gitignore', 'a.md', 'b/deep/file.md', 'my.env']);
  expect(grant.excluded).toEqual([
    ...['.git', '.tarn-old-x', 'b/.env.local', 'b/node_modules'],
    ...['link', 'pipe', 'second-name', 'server.PEM'],
  ]);
  expect(grant).toMatchObject({ files: 4, bytes: 10, manifestDigest: manifestDigest(manifest) });
  expect(blocks()).toHaveLength(2);
  const [, first] = manifest.files;
  expect(Buffer.from(await readBlock(first?.digest ?? '')).toString()).toBe('same');
});

test.each<[string, Readonly<Record<string, string>>]>([
  ['transfer-path-case-collision', { 'docs/a': '', Docs: '' }],
  ['transfer-path-unsupported: b/aux.txt', { 'b/aux.txt': '' }],
  ['remote-git-submodules-unsupported', { '.gitmodules': '' }],
  ['remote-git-lfs-unsupported', { '.gitattributes': '*.psd filter=lfs' }],
  ['remote-git-lfs-unsupported', { a: 'version https://git-lfs.github.com/spec/v1\noid 1' }],
])('%s: a folder that would not arrive whole is not copied', async (code, files) => {
  const { transfers } = opened();
  const { id } = await transfers.grant('server', 'project', folderWith(files));
  await expect(transfers.snapshot(id)).rejects.toThrow(code);
  expect(transfers.list()).toMatchObject([{ state: 'granted', manifestDigest: null }]);
});

test('no link that takes the place of a folder leads a copy out of it', async () => {
  const secret = folderWith({ 'file.md': 'secret' });
  const files = Array.from({ length: 40 }, (_, index) => [`inner/${index}.md`, 'own'] as const);
  const folder = folderWith(Object.fromEntries([...files, ['inner/file.md', 'own']]));
  const { transfers } = opened();
  const digests = new Set<string>();
  await whileSwapped(join(folder, 'inner'), secret, async () => {
    for (let round = 0; round < 30; round += 1) {
      const { id } = await transfers.grant('server', 'project', folder);
      const copied = await transfers.snapshot(id).catch(() => null);
      if (!copied) continue;
      const { manifest } = transfers.snapshotSource(id, 'server');
      for (const { digest } of manifest.files) digests.add(digest);
    }
  });
  expect(digests.size).toBeLessThanOrEqual(1);
});

test('leave to copy a folder ends after a quarter of an hour, and with another folder in its place', async () => {
  const { transfers, clock } = opened();
  const folder = folderWith({ a: 'a' });
  const link = join(temporaryFolder(), 'link');
  symlinkSync(folder, link);
  await expect(transfers.grant('server', 'p', link)).rejects.toThrow('transfer-root-link-refused');
  const [kept, late] = [
    await transfers.grant('server', 'project', folder),
    await transfers.grant('server', 'project', folder),
  ];
  await transfers.snapshot(kept.id);
  renameSync(folder, `${folder}.moved`);
  mkdirSync(folder);
  await expect(transfers.snapshot(late.id)).rejects.toThrow('transfer-root-changed');
  clock.now += 15 * 60_000;
  await expect(transfers.snapshot(late.id)).rejects.toThrow('local-transfer-grant-expired');
  // What was copied in time can still arrive.
  expect(transfers.snapshotSource(kept.id, 'server').manifest.files).toHaveLength(1);
});

test('a copy is published whole or not at all, and goes when nobody needs it', async () => {
  const { transfers, blocks, reopened } = opened();
  const folder = folderWith({ a: 'one', b: 'one', c: 'two' });
  const { id } = await transfers.grant('server', 'project', folder);
  await transfers.snapshot(id);
  const wrong = remote(() => '0'.repeat(64));
  await expect(transfers.publish(id, 'server', wrong)).rejects.toThrow('published-manifest');
  expect(wrong.calls).toEqual(['grant project', 'put', 'put', 'commit', 'revoke']);
  const right = remote(manifestDigest);
  await expect(transfers.publish(id, 'other', right)).rejects.toThrow('snapshot-required');
  expect(await transfers.publish(id, 'server', right)).toMatchObject({ state: 'published' });
  expect(right.calls).toEqual(['grant project', 'put', 'put', 'commit']);
  await expect(transfers.discardSnapshot(id)).rejects.toThrow('transfer-snapshot-still-owned');

  writeFileSync(join(folder, 'c'), 'three');
  const second = await transfers.grant('server', 'project', folder);
  await transfers.snapshot(second.id);
  expect(blocks()).toHaveLength(3);
  const later = reopened();
  later.revoke(id);
  expect(() => later.revoke(id)).toThrow('local-transfer-grant-expired');
  await later.discardSnapshot(second.id);
  expect(blocks()).toEqual([]);
});

test('a full table takes a new folder only in the place of one that is done with', async () => {
  const { transfers } = opened();
  const folder = folderWith({ a: 'a' });
  for (let index = 0; index < 64; index += 1) await transfers.grant('server', 'project', folder);
  const next = () => transfers.grant('server', 'project', folder);
  await expect(next()).rejects.toThrow('local-transfer-grant-limit');
  const [, withdrawn] = transfers.list();
  transfers.revoke(withdrawn?.id ?? '');
  const { id } = await next();
  const ids = transfers.list().map(grant => grant.id);
  expect([ids.length, ids.at(-1), ids.includes(withdrawn?.id ?? '')]).toEqual([64, id, false]);
});

function opened() {
  const { store } = openedStore();
  const staging = temporaryFolder();
  const clock = { now: 1 };
  const reopened = () => new LocalTransferService(store, staging, () => clock.now);
  const blocks = () => readdirSync(join(staging, 'blocks'));
  return { transfers: reopened(), reopened, blocks, clock };
}

function remote(digestOf: (manifest: TransferManifest) => string) {
  const calls: string[] = [];
  const server: TransferRemote = {
    async grant(projectId) {
      calls.push(`grant ${projectId}`);
      return { id: 'upload' };
    },
    async put() {
      calls.push('put');
    },
    async commit(_, manifest) {
      calls.push('commit');
      return digestOf(manifest);
    },
    async revoke() {
      calls.push('revoke');
    },
  };
  return { ...server, calls };
}

function folderWith(files: Readonly<Record<string, string>>): string {
  const folder = temporaryFolder();
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), content);
  }
  return folder;
}
