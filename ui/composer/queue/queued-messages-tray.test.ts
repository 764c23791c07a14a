import { expect, onTestFinished, test } from 'vitest';
import { question, queued } from '../../../test/support/records/chat-records.ts';
import { openComponentPage, stopClock } from '../../../test/support/window/component-page.ts';

async function openTray() {
  const opened = await openComponentPage(new URL('../composer.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.getByRole('textbox').waitFor();
  await page.evaluate('show("busy")');
  return {
    page,
    row: (text: string) => page.getByRole('listitem').filter({ hasText: text }),
    order: () => page.locator('.queue-row-text').allTextContents(),
    focusedRow: () => page.locator('.queue-row:focus .queue-row-text').allTextContents(),
    calls: (method: string) => page.evaluate(`host.argumentsOf('agent.${method}')`),
  };
}

test('messages are put in order by keys and by dragging, and the focus goes with them', async () => {
  const { page, row, order, focusedRow, calls } = await openTray();
  await row('one').press('Alt+ArrowUp');
  await page.keyboard.press('Alt+ArrowDown');
  await expect.poll(order).toEqual(['two', 'one', 'three']);
  await expect.poll(focusedRow).toEqual(['one']);
  await row('three').dragTo(row('two'));
  await expect.poll(order).toEqual(['three', 'two', 'one']);
  expect(await calls('moveQueued')).toEqual([
    ['busy', 'one', 1],
    ['busy', 'three', 0],
  ]);
});

test('a message is held while it is edited, and let go however the edit ends', async () => {
  const { page, row, order, focusedRow, calls } = await openTray();
  const editor = page.getByRole('textbox', { name: 'Edit' });
  await row('one').press('F2');
  await editor.fill(' ');
  await editor.press('Enter');
  await row('two').getByText('two').dblclick();
  await editor.fill('changed');
  await editor.press('Enter');
  await expect.poll(focusedRow).toEqual(['changed']);

  await row('two').press('Enter');
  await editor.fill('given up');
  await editor.press('Escape');
  await expect.poll(order).toEqual(['changed', 'two', 'three']);

  await row('three').getByRole('button', { name: 'Edit' }).click();
  await editor.waitFor();
  await page.evaluate('show("idle")');
  const holds = ['one', 'two', 'three'].flatMap(id => [true, false].map(on => ['busy', id, on]));
  await expect.poll(() => calls('holdQueued')).toEqual(holds);
  expect(await calls('editQueued')).toEqual([['busy', 'one', 'changed']]);
});

test('a page that ends lets go of the message that is being edited', async () => {
  const { page, row, calls } = await openTray();
  await row('one').press('F2');
  await page.getByRole('textbox', { name: 'Edit' }).waitFor();
  await page.evaluate('dispatchEvent(new Event("pagehide"))');
  await expect.poll(() => calls('holdQueued')).toContainEqual(['busy', 'one', false]);
});

test('an undo pressed before the removal is through follows it; the offer ends by itself', async () => {
  const { page, row, focusedRow, calls } = await openTray();
  await page.evaluate('void (removed = host.hold("agent.removeQueued"))');
  await row('two').press('Delete');
  await expect.poll(focusedRow).toEqual(['three']);
  await page.getByRole('button', { name: 'Undo' }).click();
  await page.getByText('Waiting for the removal').waitFor();
  await page.evaluate('removed("receipt")');
  await expect.poll(() => calls('undoQueuedRemoval')).toEqual([['busy', 'two', 'receipt']]);

  await page.clock.install();
  await row('one').press('Delete');
  await page.getByText('Message removed from the queue').waitFor();
  await page.clock.runFor(5000);
  await page.getByRole('button', { name: 'Undo' }).waitFor({ state: 'detached' });
});

test('clearing asks first; a paused queue says why and can go on, even when it is empty', async () => {
  const { page, order, calls } = await openTray();
  await page.getByRole('button', { name: 'Clear' }).click();
  expect(await calls('clearQueue')).toEqual([]);
  await page.getByRole('dialog').getByRole('button', { name: 'Clear' }).click();
  await expect.poll(order).toEqual([]);

  const queue = { items: [], paused: 'error', error: 'queue-message-no-longer-waiting' };
  await page.evaluate(
    `host.tell({ type: 'queue.updated', chatId: 'busy', queue: ${JSON.stringify(queue)} })`,
  );
  await page.getByText('Queue paused: The message was already sent').waitFor();
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect.poll(() => calls('resumeQueue')).toEqual([['busy']]);
});

test('a double click removes one message, and an emptied queue gives the focus to the composer', async () => {
  const { page, row, order, focusedRow } = await openTray();
  await row('one').getByRole('button', { name: 'Remove' }).dblclick();
  await expect.poll(focusedRow).toEqual(['two']);
  expect(await order()).toEqual(['two', 'three']);
  await page.getByRole('button', { name: 'Clear' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Clear' }).click();
  await page.locator('textarea:focus').waitFor();
  expect(await order()).toEqual([]);
});

test('a message whose turn has come stays in sight until the feed shows it', async () => {
  const { page, row, order } = await openTray();
  const tell = (event: object) =>
    page.evaluate(`host.tell(${JSON.stringify({ ...event, chatId: 'busy' })})`);
  await row('one').waitFor();
  await stopClock(page);
  await tell({
    type: 'queue.updated',
    queue: { items: ['two', 'three'].map(queued), paused: null },
  });
  await row('one').waitFor({ state: 'detached' });
  expect(await order()).toEqual(['one', 'two', 'three']);
  await tell({ type: 'message.updated', message: question('m', 'one') });
  await expect.poll(order).toEqual(['two', 'three']);
});
