import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { manifestOf, smallModels } from '../../../../../../test/support/speech/model-set.ts';
import { temporaryFolder } from '../../../../../../test/support/temporary-folder.ts';
import type { ModelsState } from '../../../../../domain/calls/local-engine.ts';
import type { Fetch } from './download-model.ts';
import { InstalledModels } from './installed-models.ts';
import { ModelsManager } from './models-manager.ts';
import { checkManifest } from './models-manifest.ts';

const models = smallModels();
const manifest = manifestOf(models);
interface Asked {
  readonly path: string;
  readonly range: string | undefined;
}

type Answer = (request: IncomingMessage, response: ServerResponse, file: Buffer) => void;

/** Serves the models; `answers` tell what becomes of the first requests. */
async function modelSite(...answers: Answer[]) {
  const asked: Asked[] = [];
  const server = createServer((request, response) => {
    const path = (request.url ?? '').slice(1);
    asked.push({ path, range: request.headers.range });
    const { role = '' } = manifest.files.find(file => file.path === path) ?? {};
    (answers.shift() ?? serve)(request, response, Buffer.from(models.get(role) ?? ''));
  });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  const fetchHere: Fetch = (url, init) =>
    fetch(url.replace('https://models.test', `http://127.0.0.1:${port}`), init);
  return { asked, fetch: fetchHere, cut: () => server.closeAllConnections() };
}

const serve: Answer = ({ headers }, response, file) => {
  const from = Number(/^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1] ?? 0);
  response.writeHead(from > 0 ? 206 : 200).end(file.subarray(from));
};

/** Gives half of the file and then falls silent. */
const half: Answer = (_, response, file) => {
  response.writeHead(200, { 'content-length': file.length });
  response.write(file.subarray(0, file.length / 2));
};

const flipByte: Answer = (_, response, file) => {
  file[1000] = (file[1000] ?? 0) ^ 1;
  response.end(file);
};

function manager(folder: string, fetchModel: Fetch) {
  const states: ModelsState[] = [];
  const made = new ModelsManager({
    folder,
    manifest,
    onState: state => states.push(state),
    log() {},
    retryDelay: () => 0,
    fetch: fetchModel,
  });
  return { manager: made, states };
}

async function somethingArrived(models: ModelsManager): Promise<void> {
  const received = () => {
    const state = models.state();
    return 'received' in state ? state.received : 0;
  };
  await expect.poll(received).toBeGreaterThan(0);
}

test('goes on with a download that was cut, and knows the models again at the next start', async () => {
  const folder = temporaryFolder();
  mkdirSync(join(folder, 'v0'));
  mkdirSync(join(folder, 'tmp'));
  const site = await modelSite(half);
  const { manager: first } = manager(folder, site.fetch);
  expect(first.state()).toMatchObject({ status: 'missing' });
  const installed = first.install();
  await somethingArrived(first);
  site.cut();
  await installed;
  expect(site.asked[1]?.range).toMatch(/^bytes=[1-9]/);
  expect(new InstalledModels(first.root()).missing()).toEqual([]);
  expect([existsSync(join(folder, 'v0')), existsSync(join(folder, 'tmp'))]).toEqual([false, true]);
  expect(manager(folder, site.fetch).manager.usable()).toBe(true);
});

test('takes no damaged model', async () => {
  const folder = temporaryFolder();
  const site = await modelSite(flipByte);
  const { manager: models } = manager(folder, site.fetch);
  await models.install();
  expect(models.state()).toMatchObject({ status: 'failed', error: 'models-checksum' });
  await models.install();
  expect(models.usable()).toBe(true);
});

test('finds a model that was damaged on the disk, and fetches only that one', async () => {
  const folder = temporaryFolder();
  const site = await modelSite();
  const { manager: first } = manager(folder, site.fetch);
  await first.install();
  const detector = new InstalledModels(first.root()).file('vad');
  const bytes = readFileSync(detector);
  bytes[1000] = (bytes[1000] ?? 0) ^ 1;
  writeFileSync(detector, bytes);
  expect(() => new InstalledModels(first.root()).checkedFile('vad')).toThrow('models-missing');
  first.distrust();
  expect(first.usable()).toBe(false);
  const { manager: second } = manager(folder, site.fetch);
  expect(second.needsCheck()).toBe(true);
  site.asked.length = 0;
  await second.install();
  expect(site.asked.map(({ path }) => path)).toEqual(['vad/silero_vad.onnx']);
  expect(new InstalledModels(first.root()).checkedFile('vad')).toBe(detector);
});

test('pauses, and goes on even when that is asked for at once', async () => {
  const site = await modelSite(half);
  const { manager: models, states } = manager(temporaryFolder(), site.fetch);
  const paused = models.install();
  await somethingArrived(models);
  models.pause();
  await models.install();
  await paused;
  expect(states).toContainEqual(expect.objectContaining({ status: 'downloading', paused: true }));
  expect(site.asked[1]?.range).toMatch(/^bytes=[1-9]/);
  expect(models.usable()).toBe(true);
});

test.each([
  ['a path that leaves the folder', { path: '../x' }, 'invalid-manifest-path: ../x'],
  ['an empty part of a path', { path: 'a//x' }, 'invalid-manifest-path: a//x'],
  ['an address that can be listened to', { url: 'http://x' }, 'invalid-manifest-url: a/x'],
  ['a size that is none', { size: 0 }, 'invalid-manifest-size: a/x'],
  ['a digest in capitals', { sha256: 'A'.repeat(64) }, 'invalid-manifest-sha256: a/x'],
])('refuses a list with %s', (_, change, message) => {
  const file = { role: 'x', path: 'a/x', url: 'https://x', size: 1, sha256: 'a'.repeat(64) };
  expect(() => checkManifest({ version: 1, files: [file] })).not.toThrow();
  expect(() => checkManifest({ version: 1, files: [{ ...file, ...change }] })).toThrow(message);
});
