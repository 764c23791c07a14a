import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import {
  appendFileSync,
  chmodSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { open } from 'node:fs/promises';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { whileSwapped } from '../../../../test/support/swapped-folder.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import {
  copyInside,
  openInside,
  readInside,
  readSizedFile,
  streamChecked,
} from './guarded-open.ts';

test('only a regular file inside the roots is opened, and nothing is waited for', async () => {
  const { granted, outside } = folders();
  writeFileSync(join(granted, 'large'), 'more than ten bytes');
  symlinkSync(join(outside, 'file'), join(granted, 'link out'));
  symlinkSync(join(granted, 'file'), join(outside, 'link in'));
  execFileSync('mkfifo', [join(granted, 'pipe')]);
  const socket = createServer().listen(join(granted, 'socket'));
  onTestFinished(() => void socket.close());
  await once(socket, 'listening');

  const verdictOn = async (path: string) => {
    const { opened, refused } = await openInside(path, [granted], 10);
    await opened?.handle.close();
    return refused ?? opened.real;
  };
  const paths = ['file', 'link out', 'pipe', 'socket', 'missing', 'large', '.'];
  const verdicts = await Promise.all(paths.map(name => verdictOn(join(granted, name))));
  expect(Object.fromEntries(paths.map((name, index) => [name, verdicts[index]]))).toEqual({
    file: join(granted, 'file'),
    'link out': 'outside',
    pipe: 'not-regular',
    socket: 'not-regular',
    missing: 'unopened',
    large: 'too-large',
    '.': 'not-regular',
  });
  expect(await verdictOn(join(outside, 'link in'))).toBe(join(granted, 'file'));
});

test('a folder that changes places with a link never lets a file from outside through', async () => {
  const { granted, outside } = folders();
  const docs = join(granted, 'docs');
  mkdirSync(docs);
  writeFileSync(join(docs, 'file'), 'granted');
  const seen = new Set<string>();
  await whileSwapped(docs, outside, async () => {
    for (const end = Date.now() + 1000; Date.now() < end; ) {
      const bytes = await readInside(join(docs, 'file'), [granted]);
      if (bytes) seen.add(String(bytes));
    }
  });
  expect([...seen]).not.toContain('secret');
});

test('a file that changed its size since its status was read is not read', async () => {
  const { granted } = folders();
  const path = join(granted, 'file');
  await using file = await open(path);
  const { size } = statSync(path);
  expect(String(await readSizedFile(file, size))).toBe('granted');
  appendFileSync(path, '!');
  expect(await readSizedFile(file, size)).toBeNull();
  truncateSync(path, 1);
  expect(await readSizedFile(file, size)).toBeNull();
  await expect(readSizedFile(file, -1)).rejects.toThrow('invalid-file-read-size');
  await expect(readSizedFile(file, 2n ** 53n)).rejects.toThrow('invalid-file-read-size');
});

test('a copy has the content and the permissions of its source', async () => {
  const { granted, outside } = folders();
  const source = join(granted, 'a\nlarge "file"');
  const content = Buffer.alloc(2_500_000, 'content');
  writeFileSync(source, content);
  chmodSync(source, 0o777);
  const target = join(outside, 'copy');
  await copyInside(source, target, [granted]);
  expect(readFileSync(target).equals(content)).toBe(true);
  expect(statSync(target).mode & 0o777).toBe(0o777 & ~process.umask());

  writeFileSync(source, '');
  await copyInside(source, target, [granted]);
  expect(statSync(target).size).toBe(0);

  await expect(copyInside(join(outside, 'file'), target, [granted])).rejects.toThrow(
    'path is outside the folders the user granted and the work folders',
  );
  expect(readdirSync(outside).sort()).toEqual(['copy', 'file']);
});

test('a copy onto the file itself writes nothing', async () => {
  const { granted } = folders();
  const source = join(granted, 'file');
  linkSync(source, join(granted, 'other name'));
  await copyInside(source, join(granted, 'other name'), [granted]);
  expect(statSync(source).nlink).toBe(2);
});

test('a source that shrinks while it is copied leaves the target as it was', async () => {
  const { granted, outside } = folders();
  const source = join(granted, 'shrinking');
  writeFileSync(source, '');
  truncateSync(source, 2 ** 30);
  const copying = copyInside(source, join(outside, 'file'), [granted]);
  await expect.poll(() => readdirSync(outside).length).toBe(2);
  truncateSync(source, 10);
  await expect(copying).rejects.toThrow('source changed while copying');
  expect(readdirSync(outside)).toEqual(['file']);
  expect(readFileSync(join(outside, 'file'), 'utf8')).toBe('secret');
});

test('a file is streamed with its headers; a folder or a link elsewhere is forbidden', async () => {
  const { granted, outside } = folders();
  const answer = await streamChecked(join(granted, 'file'), 'image/png', { 'X-Extra': 'yes' });
  expect(Object.fromEntries(answer.headers)).toEqual({
    'content-type': 'image/png',
    'x-extra': 'yes',
  });
  expect(await answer.text()).toBe('granted');
  symlinkSync(join(outside, 'file'), join(granted, 'link'));
  for (const refused of [granted, join(granted, 'link')]) {
    const answer = await streamChecked(refused, 'image/png');
    expect([answer.status, await answer.text()]).toEqual([403, 'forbidden']);
  }
});

function folders() {
  const folder = temporaryFolder();
  const [granted, outside] = [join(folder, 'granted'), join(folder, 'outside')] as const;
  mkdirSync(granted);
  mkdirSync(outside);
  writeFileSync(join(granted, 'file'), 'granted');
  writeFileSync(join(outside, 'file'), 'secret');
  return { granted, outside };
}
