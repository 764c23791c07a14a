import { expect, onTestFinished, test } from 'vitest';
import type { ToolPart } from '../../../src/domain/chats/message-parts.ts';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

async function open() {
  const opened = await openComponentPage(new URL('tool-card.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction('window.show');
  return {
    page,
    show: (fields: Partial<ToolPart>, embedded = true) =>
      page.evaluate(`show(${JSON.stringify(fields)}, ${embedded})`),
    button: (name: string) => page.getByRole('button', { name }),
    text: () => page.locator('#root').innerText(),
    /** The number and the kind of each line of code. */
    lines: () =>
      page
        .locator('.code-line')
        .evaluateAll(all => all.map(one => [one.dataset.line, one.classList[1]].join(' ').trim())),
  };
}

const numbered = (count: number, line: (number: number) => string) =>
  Array.from({ length: count }, (_, index) => line(index + 1));

test('a step that fails opens by itself, and stays closed once it was closed', async () => {
  const { show, button, text } = await open();
  await show({ status: 'pending' }, false);
  expect(await button('Step').isDisabled()).toBe(true);
  await show({ status: 'running', details: { command: 'make' } }, false);
  expect(await text()).not.toContain('make');
  await show({ status: 'error', details: { command: 'make', error: 'No rule' } }, false);
  await expect.poll(text).toMatch(/Command\s+make\s+No rule/);
  await button('Step').click();
  await show({ status: 'error', details: { command: 'make', error: 'No rule at all' } }, false);
  expect(await text()).not.toContain('make');
});

test('long outputs and lists say what they keep back, and give it when asked', async () => {
  const { show, button, text } = await open();
  const output = (lines: number) => numbered(lines, n => `line ${n}\n`).join('');
  await show({ details: { output: output(12), files: numbered(6, n => `/f${n}`) } });
  expect(await text()).not.toMatch(/hidden|more/);
  await show({ details: { output: output(13), files: numbered(7, n => `/f${n}`) } });
  expect(await text()).not.toMatch(/line 13|f7/);
  await button('Show all · 1 line hidden').click();
  await button('and 1 more').click();
  expect(await text()).toMatch(/line 13.*f7/s);
});

test('a long file is drawn only near the screen, in colours, and copies whole', async () => {
  const { page, show, button, lines } = await open();
  const source = numbered(3000, n => (n === 2 ? 'x'.repeat(5000) : `const a${n} = '<${n}>';`));
  const content = source.map((line, index) => `${index + 8}: ${line}`).join('\n');
  const output = `<path>/a.ts</path>\n<content>\n${content}\n</content>`;
  await show({ kind: 'read', details: { output } });
  await page.locator('.hljs-keyword').first().waitFor();
  await button('Show all').click();
  await expect.poll(async () => (await lines()).slice(0, 4)).toEqual(['8', '9', '', '10']);
  expect((await lines()).at(-1)).toBe('3007');
  expect((await lines()).length).toBeLessThan(500);
  expect(await page.evaluate('copied(".code-line")')).toBe(source.join('\n'));
});

test('a write shows its changes, also the rest of a line that is cut in two', async () => {
  const { page, show, text, lines } = await open();
  const diff = `@@ -3,1 +3,1 @@\n--- ${'x'.repeat(5000)}\n+++i`;
  await show({ kind: 'write', details: { diff, output: 'Edit applied' } });
  expect(await lines()).toEqual([
    'diff-line-hunk',
    '3 diff-line-removed',
    'diff-line-removed',
    '3 diff-line-added',
  ]);
  expect(await text()).not.toContain('Edit applied');
  expect(await page.evaluate('copied(".code-line")')).toBe(diff);
});

test('only an address of the web is a link', async () => {
  const { page, show } = await open();
  await show({ details: { url: 'HTTPS://example.test/' } });
  expect(await page.getByRole('link').count()).toBe(1);
  await show({ details: { url: 'file:///etc/passwd' } });
  expect(await page.getByRole('link').count()).toBe(0);
});

test('the viewer opens on the picture that was pressed and goes round with the arrows', async () => {
  const { page, show, button } = await open();
  await show({ details: { images: numbered(3, n => `data:image/png;base64,${n}`) } });
  await button('Open image 3').click();
  await page.getByText('3 / 3').waitFor();
  await page.keyboard.press('ArrowRight');
  await page.getByRole('dialog', { name: 'Image 1' }).waitFor();
  await button('Back').click();
  await page.getByRole('dialog', { name: 'Image 3' }).waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
});
