import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { PLAN_AGENT } from '../../src/domain/agent/agents.ts';
import type { AssistantMessage } from '../../src/domain/chats/chat-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../../src/domain/tasks/task-settings.ts';
import { answer, question } from '../../test/support/records/chat-records.ts';
import { thought } from '../../test/support/records/message-parts.ts';
import { CHAT_ID, conversation, openChatPage } from '../../test/support/window/chat-page.ts';
import { stopClock } from '../../test/support/window/component-page.ts';

function toEnd(page: Page): Promise<number> {
  return page
    .getByRole('log')
    .evaluate(log => Math.round(log.scrollHeight - log.scrollTop - log.clientHeight));
}

/** Rows near the screen are drawn a few at a time, and each changes the feed's height. */
function atRest(page: Page): Promise<void> {
  return page.getByRole('log').evaluate(async log => {
    const place = () => `${log.scrollTop} of ${log.scrollHeight}`;
    for (let stillFrames = 0; stillFrames < 10; ) {
      const before = place();
      await new Promise(requestAnimationFrame);
      stillFrames = place() === before ? stillFrames + 1 : 0;
    }
  });
}

function growing(paragraphs: number): AssistantMessage {
  const text = Array.from({ length: paragraphs }, (_, index) => `Line ${index + 1}`).join('\n\n');
  return { ...answer('growing', text), status: 'running' };
}

test('the feed follows an answer until the user scrolls up, and again from its end', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  await chat.show([...conversation(199), growing(1)], { status: 'running' });
  for (const paragraphs of [10, 30, 60]) {
    await chat.update(growing(paragraphs));
    await page.getByText(`Line ${paragraphs}`).waitFor();
    await expect.poll(() => toEnd(page)).toBe(0);
  }

  await atRest(page);
  await page.mouse.move(600, 200);
  await page.mouse.wheel(0, -30);
  await expect.poll(() => toEnd(page)).toBe(30);
  await chat.update(growing(65));
  await page.getByText('Line 65').waitFor();
  expect(await toEnd(page)).toBeGreaterThan(100);

  await page.mouse.wheel(0, 5000);
  await expect.poll(() => toEnd(page)).toBe(0);
  await chat.update(growing(90));
  await page.getByText('Line 90').waitFor();
  await expect.poll(() => toEnd(page)).toBe(0);
});

test('in a chat at rest a fold opens downwards, and a sent message brings the end back', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const long = { ...answer('long', ''), parts: [thought('t', { markdown: 'Hm.\n\n'.repeat(15) })] };
  await chat.show([...conversation(19), long], { status: 'done' });
  const line = page.getByRole('button', { name: 'Reasoning' });
  await atRest(page);
  const before = await line.boundingBox();
  await line.click();
  await expect.poll(() => toEnd(page)).toBeGreaterThan(300);
  expect(await line.boundingBox()).toEqual(before);

  await page.evaluate(`void host.hold('agent.send')`);
  await page.evaluate(`void host.app.chats.sendTo('${CHAT_ID}', 'Go on')`);
  await page.getByRole('status', { name: 'The agent is working' }).waitFor();
  await expect.poll(() => toEnd(page)).toBe(0);
});

test('a slow history shows its outline after half a second; a failed one can be asked for again', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const outline = page.getByRole('status', { name: 'Loading the chat…' });
  await stopClock(page);
  await chat.show(null);
  await page.clock.runFor(499);
  expect(await outline.count()).toBe(0);
  await page.clock.resume();
  await outline.waitFor();

  await page.evaluate(`finishLoading(new Error('fetch failed'))`);
  await page.getByRole('alert').getByText('The chat history did not load').waitFor();
  expect(await outline.count()).toBe(0);

  await page.evaluate(`host.answers['agent.messages'] = ${JSON.stringify(conversation(1))}`);
  await page.getByRole('button', { name: 'Retry' }).click();
  await page.getByText('Question 0').waitFor();
  expect(await page.getByRole('alert').count()).toBe(0);
});

test.each([0, 300])(
  'the older messages of a long chat move nothing: %i px from the end',
  async up => {
    await using chat = await openChatPage();
    const { page } = chat;
    const whole = conversation(1001);
    // At rest the chat would grow by a note that its last message has no answer.
    await chat.show(null, { status: 'awaiting' });
    await page.evaluate(`void (window.finishWhole = host.hold('agent.messages'))`);
    await page.evaluate(`finishLoading(${JSON.stringify(whole.slice(-100))})`);
    const last = page.getByText('Question 1000');
    await last.waitFor();
    await chat.update(question(whole[1000]?.id ?? '', 'Question 1000, as streamed'));
    await page.getByText('as streamed').waitFor();
    await atRest(page);
    await page.mouse.move(600, 200);
    await page.mouse.wheel(0, -up);
    await expect.poll(() => toEnd(page)).toBe(up);
    await atRest(page);
    const before = await last.boundingBox();

    await page.evaluate(`finishWhole(${JSON.stringify(whole)})`);
    await page.locator(`#message-shell-${whole[0]?.id}`).waitFor({ state: 'attached' });
    // The browser puts the scroll position right with the next picture.
    await atRest(page);
    expect(Math.abs(((await last.boundingBox())?.y ?? Number.NaN) - (before?.y ?? 0))).toBeLessThan(
      1.5,
    );
    expect(await last.textContent()).toContain('as streamed');
  },
);

test('an interrupted task can be continued, and a finished plan carried out', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const cut = { ...answer('a', 'Half'), status: 'error', interrupted: true } as const;
  const sent = async () => (await chat.asked('agent.send')).map(([, text]) => text);
  await chat.show([question('q', 'Go'), cut], { status: 'error' }, { 'agent.send': true });
  await page.getByRole('button', { name: 'Continue the task' }).click();
  await expect.poll(sent).toEqual([expect.stringMatching(/^Continue the interrupted task/)]);
  await page.locator('.message-field:focus').waitFor();

  const settings = { ...DEFAULT_TASK_SETTINGS, agent: PLAN_AGENT };
  await chat.show(
    [answer('a', 'My plan')],
    { status: 'done', settings },
    { 'agent.send': true, 'agent.updateSettings': null },
  );
  await page.getByRole('button', { name: 'Carry out the plan' }).click();
  await expect.poll(sent).toEqual(['The plan is approved. Carry it out.']);
});

test('a chat at rest tells of a message that got no answer, and of one that was refused', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const unanswered = page.getByRole('status').filter({ hasText: 'has not answered' });
  const failed = page.getByText('Your last message did not reach the agent');
  await chat.show(conversation(3), { status: 'error' }, { 'agent.resend': null });
  await unanswered.getByRole('button', { name: 'Run message again' }).click();
  await expect.poll(() => chat.asked('agent.resend')).toEqual([[CHAT_ID, 'm2']]);
  await chat.changeChat({ status: 'running' });
  await unanswered.waitFor({ state: 'detached' });
  await chat.changeChat({ status: 'stopped' });
  await page.getByText('You stopped the agent').waitFor();
  expect(await unanswered.count()).toBe(0);

  await chat.update(answer('a', 'Here'));
  await chat.changeChat({ status: 'error' });
  await failed.waitFor();
  await chat.update({ ...answer('a', 'Here'), status: 'error' });
  await failed.waitFor({ state: 'detached' });
});

test('while new settings restart the agent, the feed keeps what it showed', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  await chat.show([growing(1)], { status: 'running' });
  await chat.tell({ type: 'chat.reconfiguring', chatId: CHAT_ID, phase: 'stopping' });
  await chat.update({ ...growing(2), status: 'stopped' });
  await chat.changeChat({ status: 'stopped' });
  await page.getByText('The agent is working').waitFor({ state: 'detached' });
  expect(await page.getByRole('log').innerText()).toMatch(/^Line 1\s*$/);
  await chat.tell({ type: 'chat.reconfiguring', chatId: CHAT_ID, phase: null });
  await page.getByText('Line 2').waitFor();
});

test('a chat whose model is asked again says so instead of seeming to hang', async () => {
  await using chat = await openChatPage();
  await chat.show([growing(1)], { status: 'running' });
  await chat.tell({ type: 'chat.network', chatId: CHAT_ID, retry: { attempt: 1, of: 5 } });
  await chat.page.getByRole('status', { name: 'trying again' }).waitFor();
  await chat.tell({ type: 'chat.network', chatId: CHAT_ID, retry: null });
  await chat.page.getByRole('status', { name: 'The agent is working' }).waitFor();
});

test('a chat has a heading, and its controls are called by the words that they show', async () => {
  await using chat = await openChatPage();
  await chat.show(conversation(2));
  await chat.page.getByRole('heading', { level: 1 }).waitFor({ state: 'attached' });
  const { violations } = await new AxeBuilder({ page: chat.page })
    .withRules(['label-content-name-mismatch', 'page-has-heading-one', 'aria-allowed-role'])
    .setLegacyMode()
    .analyze();
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id} ${html}`))).toEqual(
    [],
  );
});
