import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage } from '../../../test/support/window/component-page.ts';
import type { ViewerWindow } from '../viewer/file-viewer.fixture.tsx';

declare const viewer: ViewerWindow;

async function edit(text: string) {
  const opened = await openComponentPage(
    new URL('../viewer/file-viewer.fixture.tsx', import.meta.url),
  );
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction(() => 'viewer' in window);
  await page.evaluate(content => viewer.show('/a.txt', content), text);
  const editor = page.locator('.cm-content');
  await editor.click();
  return { page, editor, button: (name: string) => page.getByRole('button', { name }) };
}

test('finds and replaces by the rules that the user has switched on', async () => {
  const { page, editor, button } = await edit('a.b a_b\nA.B');
  await page.keyboard.press('Control+f');
  const count = page.locator('.editor-find-count');
  await page.keyboard.type('a.b');
  await expect.poll(() => count.innerText()).toBe('2 found');
  await page.keyboard.press('Enter');
  await expect.poll(() => count.innerText()).toBe('1 of 2');
  await button('Use regular expression').click();
  await expect.poll(() => count.innerText()).toBe('1 of 3');
  await button('Match case').click();
  await expect.poll(() => count.innerText()).toBe('1 of 2');

  await page.getByPlaceholder('Find').fill('(a)(');
  await expect.poll(() => count.innerText()).toBe('Invalid expression');
  expect(await button('Next match').isDisabled()).toBe(true);

  await page.getByPlaceholder('Find').fill('(a).(b)');
  await button('Toggle replace').click();
  await page.getByPlaceholder('Replace').fill('$2$1');
  await page.keyboard.press('Control+Enter');
  await expect.poll(() => editor.innerText()).toBe('ba ba\nA.B');
  await page.keyboard.press('Escape');
  expect(await editor.evaluate(element => element === document.activeElement)).toBe(true);
});

test('stops counting where there are more matches than anybody looks at', async () => {
  const { page } = await edit('x\n'.repeat(2500));
  await page.keyboard.press('Control+f');
  await page.keyboard.type('x');
  await page.getByText('2000+ found').waitFor();
});

test('a line that is asked for is selected, or else the nearest one', async () => {
  const { page } = await edit('one\ntwo');
  const reveal = async (line: number, nonce: number) => {
    const props = { reveal: { line, nonce } };
    await page.evaluate(given => viewer.show('/a.txt', 'one\ntwo', given), props);
  };
  for (const [line, selected] of [
    [9, 'two'],
    [0, 'one'],
  ] as const) {
    await reveal(line, line);
    await expect.poll(() => page.evaluate(() => String(getSelection()))).toBe(selected);
  }
});

test('characters that only look like line ends stay as they are', async () => {
  const { page } = await edit('a\rb');
  await page.keyboard.press('Control+End');
  await page.keyboard.type('c');
  // The key that writes "ы" in the Russian layout.
  await page.evaluate(() => {
    const key = { key: 'ы', code: 'KeyS', keyCode: 83, ctrlKey: true, bubbles: true };
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', key));
  });
  await expect.poll(() => page.evaluate(() => viewer.disk['/a.txt'])).toBe('a\rbc');
});

test('whoever reads a file keeps the place when somebody else changes it', async () => {
  const text = Array.from({ length: 1000 }, (_, index) => `line ${index + 1}`).join('\n');
  const { page } = await edit(text);
  const scroller = page.locator('.cm-scroller');
  await scroller.evaluate(element => {
    element.scrollTop = element.scrollHeight / 2;
  });
  await page.getByText('line 500', { exact: true }).waitFor();
  const place = () => scroller.evaluate(element => element.scrollTop);
  const before = await place();
  await page.evaluate(
    changed => {
      viewer.disk['/a.txt'] = changed;
      viewer.refresh();
    },
    text.replace('line 500', 'another line'),
  );
  await page.getByText('another line').waitFor();
  expect(await place()).toBe(before);
});
