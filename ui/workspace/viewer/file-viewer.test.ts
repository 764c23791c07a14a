import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage } from '../../../test/support/window/component-page.ts';
import type { ViewerWindow } from './file-viewer.fixture.tsx';

declare const viewer: ViewerWindow;

async function open(path: string, text: string, props: Parameters<ViewerWindow['show']>[2] = {}) {
  const opened = await openComponentPage(new URL('./file-viewer.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction(() => 'viewer' in window);
  await page.evaluate(given => viewer.show(...given), [path, text, props] as const);
  const editor = page.locator('.cm-content');
  return {
    page,
    editor,
    async type(words: string) {
      await editor.click();
      await page.keyboard.press('Control+End');
      await page.keyboard.type(words);
    },
    toasts: () => page.evaluate(() => viewer.scripted.toasts.map(({ text }) => text)),
    onDisk: () => page.evaluate(file => viewer.disk[file], path),
    button: (name: string) => page.getByRole('button', { name, exact: true }),
  };
}

test('what is typed while a file is saved stays unsaved, and the line endings stay as they were', async () => {
  const { page, type, onDisk, button, toasts } = await open('/a.txt', 'a\r\nb\r\n');
  await type('c');
  const release = await page.evaluateHandle(() => viewer.scripted.hold('files.write'));
  await page.keyboard.press('Control+s');
  await expect
    .poll(() => page.evaluate(() => viewer.scripted.argumentsOf('files.write')))
    .toEqual([['/a.txt', 'a\r\nb\r\nc']]);
  await type('d');
  await release.evaluate(finish => finish());
  await expect.poll(toasts).toEqual(['files.saved']);
  expect(await page.locator('.cm-content').innerText()).toBe('a\nb\ncd');
  expect(await button('Save').isEnabled()).toBe(true);
  expect(await onDisk()).toBe('a\r\nb\r\n');
});

test('a text that somebody else has changed is replaced only by a user who knows of it', async () => {
  const { page, type, onDisk, button, editor, toasts } = await open('/a.txt', 'mine');
  await type('!');
  await page.evaluate(() => {
    viewer.disk['/a.txt'] = 'theirs';
  });
  await button('Save').click();
  await page.getByText('The file changed on disk').waitFor();
  expect([await onDisk(), await editor.innerText()]).toEqual(['theirs', 'mine!']);

  await button('Save').click();
  await expect.poll(toasts).toEqual(['files.saved']);
  expect(await onDisk()).toBe('mine!');

  await type('?');
  await page.evaluate(() => {
    viewer.disk['/a.txt'] = 'theirs again';
    viewer.refresh();
  });
  await button('Take the version on disk').click();
  await button('Don’t save').click();
  await expect.poll(() => editor.innerText()).toBe('theirs again');
  expect(await button('Save').count()).toBe(0);
});

test('a text that was saved in another view of the file is shown here as well', async () => {
  const { page, editor } = await open('/a.txt', 'old');
  await expect.poll(() => editor.innerText()).toBe('old');
  await page.evaluate(() => {
    const drafts = viewer.scripted.app.fileDraftStoreFor();
    const draft = { text: 'new', base: 'old' };
    drafts.set('/a.txt', draft);
    const save = drafts.beginSave('/a.txt', draft);
    viewer.disk['/a.txt'] = 'new';
    save.saved();
  });
  await expect.poll(() => editor.innerText()).toBe('new');
  expect(await page.getByText('The file changed on disk').count()).toBe(0);
});

test('a failed save keeps the edits and says why', async () => {
  const { page, type, button, editor, toasts } = await open('/a.txt', '');
  await page.evaluate(() => {
    viewer.scripted.answers['files.write'] = new Error('The disk is full');
  });
  await type('a');
  await button('Save').click();
  await expect.poll(toasts).toEqual([expect.stringMatching(/^Could not save: ./)]);
  await expect.poll(() => button('Save').isEnabled()).toBe(true);

  const reads = () => page.evaluate(() => viewer.scripted.argumentsOf('files.read').length);
  const before = await reads();
  await page.evaluate(() => {
    delete viewer.disk['/a.txt'];
    viewer.refresh();
  });
  await expect.poll(reads).toBeGreaterThan(before);
  expect(await editor.innerText()).toBe('a');
});

const ROWS = Array.from({ length: 2501 }, (_, index) => `${index},x`).join('\n');
const EVIL = '<img src=x onerror="document.title=1">';

test.each([
  ['rows.csv', ROWS, '2000 of 2500 rows shown.', 'Edit'],
  ['empty.csv', '\n', 'Empty table', 'Edit'],
  ['notes.md', `# Notes\n${EVIL}`, EVIL, 'Edit'],
  ['large.md', 'word '.repeat(210_000), 'The first megabyte of the file is shown', 'Source'],
  ['broken.mmd', 'graph TD\n A[', 'The diagram did not render: ', 'Edit'],
  ['broken.svg', '<svg', 'Could not read it', 'Edit'],
  ['program.bin', '\0', 'Binary file', undefined],
])('%s shows what it can', async (name, text, words, mode) => {
  const { page, button } = await open(`/${name}`, text);
  await page.getByText(words).first().waitFor();
  if (mode) expect(await button(mode).count()).toBe(1);
});

test('a drawing is a picture, in which nothing runs', async () => {
  const script = '<script>parent.document.title = "run"</script>';
  const { page, button, editor } = await open(
    '/a.svg',
    `<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8">${script}</svg>`,
  );
  const picture = page.getByRole('img', { name: 'a.svg' });
  await expect.poll(() => picture.evaluate(image => (image as HTMLImageElement).width)).toBe(8);
  expect(await page.title()).toBe('Test');
  await button('Edit').click();
  await editor.waitFor();
});

test('a diagram is drawn anew in the colours of another theme', async () => {
  const { page } = await open('/a.mmd', 'graph TD\n A --> B');
  const source = () => page.getByRole('img', { name: 'Diagram' }).getAttribute('src');
  const light = await source();
  await page.evaluate(() => {
    document.documentElement.dataset.theme = 'dark';
  });
  await expect.poll(source).not.toBe(light);
});
