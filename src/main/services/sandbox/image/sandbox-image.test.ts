import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { SandboxImageState } from '../../../../domain/sandbox/sandbox-state.ts';
import { parseManifest } from './image-manifest.ts';
import { resolveRootfs } from './resolve-rootfs.ts';
import { SandboxImageDownload } from './sandbox-image-download.ts';

const FILE = 'tarn-verdal-rootfs-2.tar.gz';
const SIZE = 3_000_000;

test('a download that was cut off goes on where it stopped, for all who wait', async () => {
  const { image, download, states, cacheDir, requests, serve } = await feed();
  writeFileSync(join(cacheDir, 'tarn-verdal-rootfs-1.tar.gz'), 'the earlier version');
  serve((_, response) => {
    response.writeHead(200);
    response.write(image.subarray(0, SIZE / 2), () => response.destroy());
  });
  await expect(download.ensure()).rejects.toThrow();
  const kept = statSync(join(cacheDir, `${FILE}.part`)).size;
  expect(kept).toBeGreaterThan(0);

  serve((request, response) => {
    const from = Number(/^bytes=(\d+)-$/.exec(request.headers.range ?? '')?.[1]);
    response.writeHead(206, { 'content-range': `bytes ${from}-${SIZE - 1}/${SIZE}` });
    response.end(image.subarray(from));
  });
  const heard: number[] = [];
  const [{ path, sha256 }, other] = await Promise.all([
    download.ensure(),
    download.ensure(fraction => heard.push(fraction)),
  ]);
  expect(requests.map(({ range }) => range)).toEqual([undefined, `bytes=${kept}-`]);
  expect(execFileSync('sha256sum', [path], { encoding: 'utf8' })).toBe(`${sha256}  ${path}\n`);
  expect(other).toEqual({ path, sha256 });
  expect(heard.at(-1)).toBe(1);
  expect(readdirSync(cacheDir)).toEqual([FILE]);
  expect(states.map(({ kind }) => kind).filter((kind, at, all) => kind !== all[at - 1])).toEqual([
    ...['checking', 'downloading', 'error'],
    ...['checking', 'downloading', 'ready'],
  ]);
});

test('an image with a changed byte is refused, and nothing of it stays', async () => {
  const { image, download, cacheDir, serve } = await feed();
  const changed = Buffer.from(image);
  changed.writeUInt8(changed.readUInt8(7) ^ 1, 7);
  serve((_, response) => response.end(changed));
  await expect(download.ensure()).rejects.toThrow('sandbox-image-corrupted: ');
  expect(readdirSync(cacheDir)).toEqual([]);

  // Also when it was changed on this computer, after it had arrived.
  writeFileSync(join(cacheDir, FILE), changed);
  serve((_, response) => response.end(image));
  const { path } = await download.ensure();
  expect(readFileSync(path).equals(image)).toBe(true);
});

test.each<[string, (response: ServerResponse, image: Buffer) => unknown]>([
  ['HTTP 404', response => response.writeHead(404).end('gone')],
  ['larger-than-manifest', (response, image) => response.end(Buffer.concat([image, image]))],
  ['too-many-redirects', response => response.writeHead(302, { location: FILE }).end()],
  ['redirect-refused', response => response.writeHead(302, { location: 'http://a.test/' }).end()],
])('a feed that fails is told: %s', async (failure, answer) => {
  const { image, download, serve } = await feed();
  serve((_, response) => answer(response, image));
  await expect(download.ensure()).rejects.toThrow(failure);
});

test('the end of the application ends the download, and keeps what has come', async () => {
  const { image, download, states, cacheDir, serve } = await feed();
  serve((_, response) => void response.writeHead(200).write(image.subarray(0, SIZE / 2)));
  const waiting = download.ensure(fraction => fraction > 0 && download.dispose());
  await expect(waiting).rejects.toThrow('Application is closing');
  expect(existsSync(join(cacheDir, `${FILE}.part`))).toBe(true);
  expect(states.at(-1)).toMatchObject({ kind: 'downloading' });
  await expect(download.ensure()).rejects.toThrow('Application is closing');
});

test.each([
  [{}, true],
  [{ file: 'tarn-verdal-rootfs-x.tar.gz' }, false],
  [{ file: 'tarn-verdal-rootfs-1/../../x.tar.gz' }, false],
  [{ size: 1.5 }, false],
  [{ size: 0 }, false],
  [{ sha256: 'A'.repeat(64) }, false],
])('a manifest with %j counts: %s', (change, counts) => {
  const rootfs = { file: FILE, size: 1, sha256: 'a'.repeat(64), ...change };
  expect(parseManifest(JSON.stringify({ version: '2', rootfs })) !== null).toBe(counts);
});

/** A server with an image, and an application that knows its digest. */
async function feed() {
  const [manifestDir, machineDir] = [temporaryFolder(), temporaryFolder()];
  const cacheDir = join(machineDir, 'sandbox-image');
  mkdirSync(cacheDir);
  const image = randomBytes(SIZE);
  const original = join(machineDir, 'original');
  writeFileSync(original, image);
  const [sha256] = execFileSync('sha256sum', [original], { encoding: 'utf8' }).split(' ');
  const manifest = { version: '2', rootfs: { file: FILE, size: SIZE, sha256 } };
  writeFileSync(join(manifestDir, 'manifest.json'), JSON.stringify(manifest));

  const requests: IncomingMessage['headers'][] = [];
  let answer = (_: IncomingMessage, response: ServerResponse): unknown => response.end();
  const server = createServer((request, response) => {
    requests.push(request.headers);
    answer(request, response);
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => {
    server.close();
    server.closeAllConnections();
  });
  const address = server.address();
  const port = typeof address === 'object' ? address?.port : undefined;
  const states: SandboxImageState[] = [];
  const download = new SandboxImageDownload(
    (onProgress, signal) => {
      const feedUrl = `http://127.0.0.1:${port}/sandbox`;
      const options = { manifestDirs: ['/nowhere', manifestDir], cacheDir, feedUrl, signal };
      return resolveRootfs({ ...options, log() {} }, onProgress);
    },
    state => states.push(state),
  );
  return {
    image,
    download,
    states,
    cacheDir,
    requests,
    serve(next: typeof answer) {
      answer = next;
    },
  };
}
