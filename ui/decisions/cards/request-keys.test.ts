import { expect, test } from 'vitest';
import type { MessagePart, QuestionPart } from '../../../src/domain/chats/message-parts.ts';
import { answer, permission } from '../../../test/support/records/chat-records.ts';
import { openChatPage } from '../../../test/support/window/chat-page.ts';

const options = ['Oslo', 'Rome'].map(label => ({ label, description: '' }));
const WHERE: QuestionPart = {
  type: 'question',
  id: 'q',
  questions: [{ header: 'Trip', question: 'Where to?', options, multiple: false, custom: true }],
  answers: null,
  askedAt: 0,
};

const asking = (...parts: readonly MessagePart[]) => ({ ...answer('m', ''), parts });

test('Ctrl+Up leads from the composer to the requests; Escape and an answer lead back', async () => {
  await using opened = await openChatPage();
  const { page, show, update, asked } = opened;
  const press = (key: string) => page.keyboard.press(key);
  const field = page.locator('textarea:focus');
  await show([], { status: 'awaiting' }, { 'agent.answerPermission': null });
  await field.fill('ac');
  await press('ArrowLeft');
  await update(asking(permission(), WHERE));
  await page.getByText('Where to?').waitFor();

  await press('Control+ArrowUp');
  expect(await page.locator(':focus').innerText()).toBe('Oslo');
  await press('Escape');
  await field.press('b');
  expect(await field.inputValue()).toBe('abc');

  for (const key of ['Control+ArrowUp', 'Control+ArrowUp', 'Enter', 'Control+Backspace'])
    await press(key);
  await expect.poll(() => asked('agent.answerPermission')).toEqual([['chat', 'p', 'reject', '']]);
  await update(asking(permission({ decision: 'reject' }), WHERE));
  await field.waitFor();
});
