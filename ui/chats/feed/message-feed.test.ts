import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { answer, permission, question } from '../../../test/support/records/chat-records.ts';
import { step, thought, words } from '../../../test/support/records/message-parts.ts';
import { conversation, openChatPage } from '../../../test/support/window/chat-page.ts';
import { copied } from '../../../test/support/window/component-page.ts';

const FEED = 'document.querySelector("[role=log]")';

async function scrollTo(page: Page, top: number): Promise<void> {
  await page.evaluate(`${FEED}.scrollTop = ${top}`);
}

test.each([
  [80, 80],
  [81, 8],
])('of %i messages the last %i are drawn at first', async (length, drawn) => {
  await using chat = await openChatPage();
  // The log's first drawing brings all that is in it at once; rows that follow come one by one.
  await chat.page.evaluate(`new MutationObserver((changes, observer) => {
    const later = changes.flatMap(change => [...change.addedNodes]).filter(node => node.matches?.('article'));
    window.first = [...document.querySelectorAll('article')].filter(row => !later.includes(row)).map(row => row.id);
    observer.disconnect();
  }).observe(document.body, { childList: true, subtree: true })`);
  const messages = conversation(length);
  await chat.show(messages);
  expect(await chat.page.evaluate('first')).toEqual(
    messages.slice(-drawn).map(({ id }) => `msg-${id}`),
  );
});

test('a waiting request stays drawn far from the screen, and a fold comes back as it was left', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const asking = { ...answer('asking', ''), parts: [permission({ outsideSandbox: true })] };
  const thinking = { ...answer('thinking', ''), parts: [thought('Let me see')] };
  await chat.show([...conversation(200).toSpliced(100, 0, asking), thinking]);
  await page.getByRole('button', { name: 'Reasoning' }).click();
  await page.getByText('Let me see').waitFor();
  await page.getByText('Question 198').click();

  await scrollTo(page, 0);
  await page.locator('#msg-thinking').waitFor({ state: 'detached' });
  expect(await page.getByRole('button', { name: 'Allow once' }).count()).toBe(1);
  await scrollTo(page, 1e6);
  await page.getByText('Let me see').waitFor();
});

test('a copied selection holds the messages that were never drawn, and none of the controls', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const messages = conversation(400);
  const plain = messages.map((_, index) => `${index % 2 ? 'Answer' : 'Question'} ${index}`);
  const paragraphs = (text: string) => text.trim().split(/\n+/);
  await chat.show(messages);
  await page.getByText('Question 396').click({ position: { x: 1, y: 8 } });
  await scrollTo(page, 0);
  await page
    .getByText('Question 2', { exact: true })
    .click({ position: { x: 1, y: 8 }, modifiers: ['Shift'] });
  expect(paragraphs(await copied(page))).toEqual(plain.slice(2, 396));

  await page.keyboard.press('Control+a');
  expect(paragraphs(await copied(page))).toEqual(plain);
  expect(await page.locator('article').count()).toBeLessThan(200);
});

test('a selection from one long text into another holds all of both', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const lines = (name: string) => Array.from({ length: 200 }, (_, index) => `${name} ${index}`);
  const [first, second] = [lines('First'), lines('Second')];
  const parts = [words('a', first.join('\n\n')), step('b'), words('c', `- ${second.join('\n- ')}`)];
  await chat.show([question('q', 'Tell'), { ...answer('a', ''), parts }]);
  await page.getByText('Second 199').click({ position: { x: 1, y: 8 } });
  await scrollTo(page, 0);
  await page
    .getByText('First 1', { exact: true })
    .click({ position: { x: 1, y: 8 }, modifiers: ['Shift'] });
  expect((await copied(page)).trim()).toBe(
    [...first.slice(1), second.slice(0, -1).join('\n')].join('\n\n'),
  );
});
