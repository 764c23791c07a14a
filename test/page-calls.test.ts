import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type App, startApp } from './support/application/app.ts';

let app: App;

beforeAll(async () => {
  app = await startApp({ env: { LC_ALL: 'ru_RU.UTF-8', LANGUAGE: '' } });
});

afterAll(() => app[Symbol.asyncDispose]());

test('the page opens without a complaint', async () => {
  await expect.poll(() => app.output).toContain('renderer: loaded');
  expect(app.output).not.toMatch(/console|failed|uncaught/);
});

test('the page speaks the language of the system, whatever the browser speaks', async () => {
  await expect.poll(() => app.evaluate('document.documentElement.lang')).toBe('ru');
});

test('the page finds every port method', async () => {
  const families = await app.evaluate(`Object.values(tarn.ports)
    .filter(family => typeof family === 'object')
    .map(family => Object.keys(family).filter(name => name !== 'attachFiles').length)`);
  expect(families).toHaveLength(22);
  expect((families as number[]).reduce((sum, methods) => sum + methods)).toBe(280);
});

test('port calls are answered, and refused with their reason', async () => {
  await expect(app.call('update.state')).resolves.toMatchObject({ installing: false });
  await expect(app.call('update.state', 1)).rejects.toThrow(/^invalid call: too many arguments$/);
  await expect(app.call('files.showInFolder', 'tarn-remote://chat/a.txt')).rejects.toThrow(
    'tarn-port-error/1:["remote-file-operation-not-supported",',
  );
});

test('a frame inside the page gets no answer', async () => {
  const call = `new Promise(resolve => {
    const frame = document.createElement('iframe');
    frame.srcdoc = '<p>a document that the page shows</p>';
    frame.onload = () => resolve(frame.contentWindow.tarn.ports.update.state());
    document.body.append(frame);
  })`;
  await expect(app.evaluate(call)).rejects.toThrow(/^port: unexpected sender$/);
});

test('of 33 dropped files the first 32 are attached', async () => {
  const files = Array.from({ length: 33 }, (_, index) => join(app.dataDir, `file ${index}.txt`));
  for (const file of files) writeFileSync(file, 'text');
  await app.evaluate(`document.body.addEventListener('dragover', event => event.preventDefault())`);
  await app.evaluate(`document.body.addEventListener('drop', event => {
    event.preventDefault();
    globalThis.attached = tarn.ports.sandbox.attachFiles([...event.dataTransfer.files]);
  })`);
  await app.drop(files);
  const attached = (await app.evaluate('attached')) as readonly { readonly name: string }[];
  expect(attached.map(({ name }) => name)).toEqual(files.slice(0, 32).map(file => basename(file)));
  expect(app.console).toContain('tarn: 1 file(s) over the limit of 32 are not attached');
});

test('a picture that only the page has is kept in the profile', async () => {
  const attached = await app.evaluate(`new Promise(resolve => {
    document.body.addEventListener('paste', event => {
      resolve(tarn.ports.sandbox.attachFiles([...event.clipboardData.files]));
    });
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File(['picture'], '../../снимок.png'));
    document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData }));
  })`);
  expect(attached).toMatchObject([{ name: 'снимок.png', kind: 'image', size: 7 }]);
  const folder = join(app.dataDir, 'attachments');
  const [copy = ''] = readdirSync(folder);
  expect(copy).toMatch(/^[0-9a-f]{12}-снимок\.png$/);
  expect(readFileSync(join(folder, copy), 'utf8')).toBe('picture');
});
