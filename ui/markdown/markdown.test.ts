import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { copied, openComponentPage } from '../../test/support/window/component-page.ts';

const fixture = new URL('markdown.fixture.tsx', import.meta.url);

async function show(page: Page, source: string, props = {}): Promise<void> {
  await page.evaluate(`show(${JSON.stringify(source)}, ${JSON.stringify(props)})`);
}

function chapter(number: number): string {
  return `The **${number}th** [part](https://example.org)\n\n| a | \`b\` |\n|---|---|\n| _c_ | ${number} |`;
}

function plainChapter(number: number): string {
  return `The ${number}th part\n\na\tb\nc\t${number}`;
}

test('what is selected is copied whole and without markers, though most of it was never drawn', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  const numbers = Array.from({ length: 500 }, (_, index) => index + 1);
  await show(page, numbers.map(chapter).join('\n\n'));
  await page.getByText('2th', { exact: true }).click({ position: { x: 1, y: 5 } });
  await page.evaluate('document.querySelector(".column").scrollTop = 1e6');
  await page.getByText('499th').click({ position: { x: 1, y: 5 }, modifiers: ['Shift'] });
  const between = numbers.slice(1, 498).map(plainChapter).join('\n\n').slice('The '.length);
  expect(await copied(page)).toBe(`${between}\n\nThe `);
  expect(await page.locator('table').count()).toBeLessThan(100);

  await page.keyboard.press('Control+a');
  expect(await copied(page)).toBe(numbers.map(plainChapter).join('\n\n'));

  await show(page, [...numbers, 501].map(chapter).join('\n\n'));
  await expect.poll(() => copied(page)).toBe([...numbers, 501].map(plainChapter).join('\n\n'));
  await expect.poll(() => page.locator('table').count()).toBeLessThan(100);
});

test('an answer grows at its end only, keeps what is selected and stays at its end', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  const done = Array.from({ length: 30 }, (_, index) => `${chapter(index)}\n\n`).join('');
  const words = 'and so it **goes on** for `many` words, '.repeat(20).split(' ');
  await show(page, `${done}Selected ${words[0]}`);
  await page.evaluate('document.querySelector(".column").scrollTop = 1e6');
  await page.getByText('Selected').dblclick({ position: { x: 10, y: 5 } });
  await page.evaluate(`
    changed = new Set();
    new MutationObserver(changes => {
      for (const { target } of changes) changed.add(target.parentElement.closest('p, td')?.textContent.slice(0, 8));
    }).observe(document.querySelector('.md'), { subtree: true, childList: true, characterData: true });
  `);
  for (let count = 2; count <= words.length; count += 1) {
    await show(page, `${done}Selected ${words.slice(0, count).join(' ')}`);
    const left = `(({ scrollHeight, scrollTop, clientHeight }) => scrollHeight - scrollTop - clientHeight)(document.querySelector('.column'))`;
    await expect.poll(() => page.evaluate(left)).toBeLessThan(1);
  }
  expect(await page.evaluate('getSelection().toString().trim()')).toBe('Selected');
  // What isn't inside a text is a row that has left the screen.
  expect(await page.evaluate('[...changed].filter(Boolean)')).toEqual(['Selected']);
});

test('a text may become shorter than what is selected in it', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  await show(page, 'The first paragraph\n\nThe second paragraph');
  await page.evaluate(`{
    const [first, second] = document.querySelectorAll('.md [data-text-start]');
    getSelection().setBaseAndExtent(first.firstChild, 4, second.firstChild, 20);
  }`);
  await show(page, 'The 1st\n\nThe 2nd');
  await expect.poll(() => page.locator('.md').textContent()).toBe('The 1stThe 2nd');
  expect(await copied(page)).toBe('1st\n\nThe 2nd');
});

test('steps that are set in count on their own', async () => {
  await using opened = await openComponentPage(fixture);
  await show(opened.page, '1. a\n   1. b\n   2. c\n2. d\n   1. e');
  const numbers = await opened.page.evaluate(
    '[...document.querySelectorAll("li")].map(item => item.value)',
  );
  expect(numbers).toEqual([1, 1, 2, 2, 1]);
});

test('nothing that an agent writes becomes markup or an address that runs', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  const hostile =
    '<img src=x onerror="hacked = true"> [a](javascript:hacked=true) [b](https://b.c/"onclick="d)';
  for (const windowed of [true, false]) {
    await show(page, `${hostile}\n\n- ${hostile}\n\n${'['.repeat(100_000)}`, { windowed });
    await expect.poll(() => page.locator('.md a').count()).toBe(2);
    expect(await page.locator('.md img, .md [onclick]').count()).toBe(0);
    expect(await page.locator('.md p').first().textContent()).toContain('<img src=x');
  }
});
