import { execFileSync } from 'node:child_process';
import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  symlinkSync,
  truncateSync,
  unlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { AttachmentRegistry, type RegisteredAttachment } from './attachment-registry.ts';
import { readRegistered } from './registered-file.ts';

const MiB = 1024 * 1024;
const PICTURE = 'data:image/png;base64,AAAA';
let folder: string;
let pasted: string;

beforeEach(() => {
  folder = temporaryFolder();
  pasted = join(folder, 'profile', 'attachments');
});

function file(name: string, content = name): string {
  const path = join(folder, name);
  writeFileSync(path, content);
  return path;
}

async function registered(registry: AttachmentRegistry, path: string) {
  const [ref] = await registry.fromPaths([path]);
  return registry.resolve(ref?.id ?? '') as RegisteredAttachment;
}

test('picked files are registered in their order, and what no message can carry is left out', async () => {
  const registry = new AttachmentRegistry(pasted, async path => {
    if (readFileSync(path, 'utf8') === 'broken.gif') throw new Error('no picture');
    return PICTURE;
  });
  const large = file('large.bin');
  truncateSync(large, 50 * MiB + 1);
  truncateSync(file('largest.bin'), 50 * MiB);
  const paths = [
    folder,
    file('b.PNG'),
    join(folder, 'missing'),
    large,
    'relative.txt',
    `${folder}/a\0b`,
    file('broken.gif'),
    join(folder, 'largest.bin'),
    file('a.txt'),
  ];
  const refs = await registry.fromPaths(paths);
  const id = expect.stringMatching(/^att_[\w-]{12}$/);
  expect(refs).toEqual([
    { id, name: 'b.PNG', kind: 'image', size: 5, preview: PICTURE },
    { id, name: 'broken.gif', kind: 'image', size: 10 },
    { id, name: 'largest.bin', kind: 'file', size: 50 * MiB },
    { id, name: 'a.txt', kind: 'file', size: 5 },
  ]);
  expect(registry.resolve('att_AAAAAAAAAAAA')).toBeNull();
  expect(await registry.fromPaths(Array(40).fill(join(folder, 'a.txt')))).toHaveLength(32);
});

test('a registered file is read as long as it is the same file', async () => {
  const registry = new AttachmentRegistry(pasted);
  const path = file('notes.txt', 'as chosen');
  const chosen = await registered(registry, path);
  writeFileSync(path, 'edited since');
  expect(String(await readRegistered(chosen))).toBe('edited since');
  expect(await readRegistered(chosen, 5)).toBeNull();

  const secret = file('secret');
  renameSync(path, join(folder, 'moved'));
  expect(await readRegistered(chosen)).toBeNull();
  symlinkSync(secret, path);
  expect(await readRegistered(chosen)).toBeNull();
  renameSync(secret, path);
  expect(await readRegistered(chosen)).toBeNull();
  // As if the attached file were gone and its number given to one that lies elsewhere.
  unlinkSync(path);
  symlinkSync('moved', path);
  expect(await readRegistered(chosen)).toBeNull();
});

test('a link that an agent laid attaches and draws nothing from outside its folders', async () => {
  const granted = join(folder, 'granted');
  mkdirSync(granted);
  symlinkSync(file('secret.png'), join(granted, 'invoice.png'));
  const thumbnail = vi.fn(async () => PICTURE);
  const registry = new AttachmentRegistry(pasted, thumbnail, { roots: async () => [granted] });
  expect(await registry.fromPaths([join(granted, 'invoice.png')])).toEqual([]);
  expect(thumbnail).not.toHaveBeenCalled();
});

test.skipIf(process.platform === 'win32')('a pipe in the place of a file never hangs', async () => {
  const path = join(folder, 'pipe');
  execFileSync('mkfifo', [path]);
  expect(await new AttachmentRegistry(pasted).fromPaths([path])).toEqual([]);
  expect(await readRegistered({ path })).toBeNull();
});

test.each([
  ['../../x.png', 'x.png'],
  ['C:\\pictures\\x.png', 'x.png'],
  ['con.txt', '_con.txt'],
  ['.png', 'png'],
  ['..', 'file'],
  ['what? now:.tar.gz', 'what now .tar.gz'],
  [`a.${'b'.repeat(17)}`, `a.${'b'.repeat(17)}`],
  [`${'ы'.repeat(300)}.png`, `${'ы'.repeat(116)}.png`],
  [`${'語'.repeat(300)}.png`, `${'語'.repeat(79)}.png`],
])('pasted content is kept under a safe name: %#', async (name, safeName) => {
  const registry = new AttachmentRegistry(pasted);
  const ref = await registry.fromBytes(name, Buffer.from('content'));
  expect(ref?.name).toBe(safeName);
  const [stored = ''] = readdirSync(pasted);
  expect(stored).toMatch(/^[0-9a-f]{12}-/);
  expect(stored.slice(13)).toBe(safeName);
  expect(readFileSync(join(pasted, stored), 'utf8')).toBe('content');
  expect(statSync(join(pasted, stored)).mode & 0o777).toBe(0o600);
  const kept = registry.resolve(ref?.id ?? '') as RegisteredAttachment;
  expect(String(await readRegistered(kept))).toBe('content');
});

test('pasted content that is empty or too large is not kept', async () => {
  const registry = new AttachmentRegistry(pasted);
  expect(await registry.fromBytes('a', new Uint8Array())).toBeNull();
  expect(await registry.fromBytes('a', new Uint8Array(50 * MiB + 1))).toBeNull();
  expect(() => readdirSync(pasted)).toThrow('ENOENT');
});

test('the oldest attachment is forgotten when there are too many', async () => {
  const registry = new AttachmentRegistry(pasted, undefined, { registry: 2 });
  const path = file('a');
  const refs = await registry.fromPaths([path, path, path]);
  expect(refs.map(({ id }) => registry.resolve(id)?.path)).toEqual([undefined, path, path]);
});

test('pasted copies go after a month, whatever else lies there', async () => {
  mkdirSync(join(pasted, 'a folder'), { recursive: true });
  const day = 24 * 60 * 60;
  const now = Date.now() / 1000;
  for (const age of [29, 31]) {
    const path = join(pasted, `${age} days`);
    writeFileSync(path, '');
    utimesSync(path, now, now - age * day);
  }
  utimesSync(join(pasted, 'a folder'), 0, 0);
  const log = vi.fn();
  await new AttachmentRegistry(pasted, undefined, { log }).cleaned;
  expect(readdirSync(pasted)).toEqual(['29 days', 'a folder']);
  expect(log).not.toHaveBeenCalled();
});
