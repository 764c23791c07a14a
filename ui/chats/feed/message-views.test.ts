import { expect, test } from 'vitest';
import type { AssistantMessage } from '../../../src/domain/chats/chat-records.ts';
import { answer, question } from '../../../test/support/records/chat-records.ts';
import { words } from '../../../test/support/records/message-parts.ts';
import { CHAT_ID, openChatPage } from '../../../test/support/window/chat-page.ts';

const recap = (id: string) => ({ type: 'recap', id, recap: id, ask: null, actions: [] }) as const;
const USAGE = { inputTokens: 1200, outputTokens: 34, cost: 0.5, pending: false };

test('an answer tells how it ended', async () => {
  await using chat = await openChatPage();
  await chat.show([]);
  const quota = 'free-quota-exhausted 2030-01-02T00:00:00Z';
  const interrupted = { status: 'error', interrupted: true } as const;
  const open = { type: 'question', id: 'e', questions: [], answers: null, askedAt: 0 } as const;
  const expired = { ...open, expired: true } as const;
  const cases: [Partial<AssistantMessage>, RegExp][] = [
    [{ status: 'running', usage: USAGE }, /^model\s+1,200 \/ 34\s+0\.50 ₽$/],
    [{ status: 'stopped' }, /^You stopped the agent$/],
    [{ status: 'stopped', parts: [expired] }, /^Question expired\s+You stopped the agent$/],
    [{ ...interrupted, parts: [expired] }, /^Question expired\s+The wait ended when the env/],
    [
      { status: 'error', error: 'task-not-found' },
      /^The agent stopped with an error\s+The task no longer exists/,
    ],
    [{ status: 'error', error: quota }, /^(?!.*with an error).*free.*Top up/is],
    [{ ...interrupted, error: quota }, /^The task was interrupted — the env/],
    [{ parts: [recap('Old'), recap('New'), words('Words')] }, /^Words\s+New$/],
    [{ summary: true, parts: [words('Hidden')] }, /^Conversation summary$/],
  ];
  for (const [fields, text] of cases) {
    await chat.update({ ...answer('a', ''), parts: [], ...fields });
    await expect.poll(() => chat.page.locator('#msg-a').innerText()).toMatch(text);
  }
});

test('a message is run again and an answer forked only once nothing works on them', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const button = (name: string) => page.getByRole('button', { name });
  const running = { ...answer('a', 'Half'), status: 'running', usage: USAGE } as const;
  await chat.show([question('q', 'Go'), running], { status: 'running' });
  expect(await page.getByRole('log').getByRole('button').count()).toBe(1);

  await chat.update({
    ...running,
    status: 'done',
    parts: [words('1', '**One**'), words('2', 'Two')],
  });
  await chat.changeChat({ status: 'done' });
  // The real one is shared by all pages of the browser.
  await page.evaluate(`Object.defineProperty(navigator, 'clipboard', {
    value: { writeText: async text => void (window.copied = text) },
  })`);
  await button('Copy reply').click();
  await button('Copied').waitFor();
  expect(await page.evaluate('copied')).toBe('**One**\n\nTwo');
  await button('Fork from here').click();
  await expect.poll(() => chat.asked('agent.fork')).toEqual([[CHAT_ID, 'a']]);
  await button('Run message again').click();
  await expect.poll(() => chat.asked('agent.resend')).toEqual([[CHAT_ID, 'q']]);
});
