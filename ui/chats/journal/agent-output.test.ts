import { expect, test } from 'vitest';
import type { AssistantMessage } from '../../../src/domain/chats/chat-records.ts';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';
import { answer, question } from '../../../test/support/records/chat-records.ts';
import { file, step, thought, words } from '../../../test/support/records/message-parts.ts';
import { openChatPage } from '../../../test/support/window/chat-page.ts';

const working = (...parts: MessagePart[]): AssistantMessage => ({
  ...answer('a', ''),
  status: 'running',
  parts,
});

test('the line of a batch tells what goes on, then what was done; only the running turn is live', async () => {
  await using chat = await openChatPage();
  const line = () => chat.page.locator('#msg-a .step-line-head').first().innerText();
  const edit = step('edit', { kind: 'write', details: { diff: '@@ -1 +1,2 @@\n+one\n+two' } });
  const tests = step('npm test', { status: 'running' });
  await chat.show([question('q', 'Go'), working(edit, tests)], { status: 'running' });
  expect(await line()).toBe('npm test\n1 of 2 complete\n+2');

  await chat.update(working(edit, thought('hm', { streaming: true })));
  await expect.poll(line).toBe('Thinking…\n+2');

  await chat.update(working(edit, tests));
  await chat.update(question('next', 'Something else'));
  await expect.poll(line).toBe('Changed 1 file, ran 1 command\ncut short\n+2');
});

test('a batch unfolds into its steps and stays open while it grows; a failure is open by itself', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const button = (name: string) => page.getByRole('button', { name });
  const write = step('Wrote notes', { kind: 'write', details: { files: ['/work/notes'] } });
  const steps = [write, file('notes'), step('Bare step'), thought('empty', { markdown: ' ' })];
  await chat.show([working(...steps)], { status: 'running' });
  expect(await button('Open').count()).toBe(0);
  await button('Changed 1 file, ran 1 command').click();
  expect(await button('Bare step').isDisabled()).toBe(true);
  expect(await button('Reasoning').count()).toBe(0);
  expect(
    await page.locator('.step-line', { hasText: 'Wrote notes' }).getByRole('button').count(),
  ).toBeGreaterThan(1);

  const failed = step('Broke', { status: 'error', details: { error: 'Out of paper' } });
  await chat.update(working(...steps, step('Later step'), failed));
  await button('Later step').waitFor();
  await page.getByText('Out of paper').waitFor();
});

test('a summary keeps the steps behind their kinds and the way there behind its history', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const parts = [words('Looking'), step('Read a.txt', { kind: 'read' }), words('Found it')];
  const settings = { language: 'en', stepDetails: 'summary' };
  await chat.show([{ ...answer('a', ''), parts }], {}, { 'settings.load': settings });
  const shown = () => page.locator('#msg-a').innerText();
  expect(await shown()).toMatch(/^Found it(?!.*(Looking|a\.txt))/s);

  const reads = page.getByRole('button', { name: 'Read calls: 1' });
  await reads.click();
  await page.getByText('Read a.txt').waitFor();
  await page.getByRole('button', { name: 'Close' }).click();
  expect(await shown()).not.toContain('a.txt');
  expect(await reads.evaluate(button => button === document.activeElement)).toBe(true);

  await page.getByRole('button', { name: /history/i }).click();
  expect(await shown()).toMatch(/Looking\s+Read a\.txt/);
});
