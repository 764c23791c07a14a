import { expect, test } from 'vitest';
import { chat } from '../../test/support/records/chat-records.ts';
import { openMainLayout } from '../../test/support/window/main-layout.ts';
import type { ScriptedWindow } from '../../test/support/window/scripted-window.ts';

declare const scripted: ScriptedWindow;

const hit = (chatId: string, messageId: string) => ({
  chatId,
  messageId,
  role: 'user',
  snippet: '… a plan for June …',
});

async function openSearch(
  chats = [chat('Plans', { updatedAt: 2 }), chat('June', { updatedAt: 1 })],
) {
  const opened = await openMainLayout({
    'agent.listChats': chats,
    'agent.search': [hit('June', 'm7')],
  });
  const { page } = opened;
  await page.locator('textarea').waitFor();
  await page.keyboard.press('Control+k');
  return {
    ...opened,
    options: () => expect.poll(() => page.locator('.search-result-text').allInnerTexts()),
  };
}

test('a chat is found by its title and by what was said in it, and opened by the keyboard alone', async () => {
  const { page, options, state, calls } = await openSearch();
  await options().toEqual(['Plans', 'June']);
  await page.keyboard.insertText('plan');
  await options().toEqual(['Plans', 'June\nin messages… a plan for June …']);
  await calls('agent.search').toEqual([['plan']]);
  for (const key of ['ArrowUp', 'ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
  const { activeChatId, ui, messageHits } = await state();
  expect([activeChatId, ui.searchJump, messageHits]).toEqual([
    'June',
    { chatId: 'June', messageId: 'm7', seq: 1 },
    [],
  ]);
});

test('Enter that comes before the answer opens it when it comes', async () => {
  const { page, state } = await openSearch();
  await page.evaluate('void (globalThis.answer = scripted.hold("agent.search"))');
  await page.keyboard.type('what was said');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.evaluate('scripted.argumentsOf("agent.search").length')).toBe(1);
  expect(await page.getByRole('dialog').count()).toBe(1);
  await page.evaluate(`answer([${JSON.stringify(hit('June', 'm7'))}])`);
  await expect.poll(async () => (await state()).activeChatId).toBe('June');
});

test('in a large profile Enter opens what was typed, not what was found before', async () => {
  const chats = Array.from({ length: 3000 }, (_, i) => chat(`c${i}`, { updatedAt: i }));
  const { page, options, state } = await openSearch(chats);
  await options().toHaveLength(8);
  await page.getByRole('combobox').evaluate((field: HTMLInputElement) => {
    const set = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set;
    set?.call(field, 'c17');
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  });
  await expect.poll(async () => (await state()).activeChatId).toBe('c1799');
});

test('Enter opens the chosen chat of a large profile while an agent changes another', async () => {
  const chats = Array.from({ length: 3000 }, (_, i) => chat(`c${i}`, { updatedAt: i }));
  const { page, options, state } = await openSearch(chats);
  await options().toHaveLength(8);
  await page.keyboard.press('ArrowDown');
  await page.getByRole('combobox').evaluate(async field => {
    scripted.app.store.patch(({ chats }) => ({ chats: [...chats] }));
    await Promise.resolve();
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  });
  await expect.poll(async () => (await state()).activeChatId).toBe('c2998');
});
