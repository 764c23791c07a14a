import { expect, test } from 'vitest';
import type { AssistantMessage, SubagentRecord } from '../../src/domain/chats/chat-records.ts';
import type { PreviewServer } from '../../src/domain/preview-servers/preview-server.ts';
import { DEFAULT_TASK_SETTINGS } from '../../src/domain/tasks/task-settings.ts';
import { answer, permission, question } from '../../test/support/records/chat-records.ts';
import { step, words } from '../../test/support/records/message-parts.ts';
import { CHAT_ID, conversation, openChatPage } from '../../test/support/window/chat-page.ts';

const RUNNING = { status: 'running', endedAt: null } as const;

function working(...parts: AssistantMessage['parts']): AssistantMessage {
  return { ...answer('a', ''), status: 'running', parts };
}

const PLAN = {
  type: 'plan',
  id: 'plan',
  steps: [{ text: 'Look around', status: 'doing' }],
} as const;
const AGENT: SubagentRecord = {
  id: 'agent',
  title: 'Compare the offers',
  agent: 'general',
  status: 'running',
  startedAt: 0,
  endedAt: null,
  messages: [
    question('task', 'Which is cheapest?'),
    answer('b', 'The second one'),
    { ...answer('c', ''), status: 'error', error: 'free-quota-exhausted' },
  ],
};
const SERVER: PreviewServer = {
  chatId: CHAT_ID,
  name: 'web',
  status: 'exited',
  port: 5173,
  url: '',
  command: 'npm run dev',
  exitCode: 1,
  startedAt: 0,
  endedAt: 1,
  error: null,
};

test('a page of 761 px has a panel beside the chat, one of 760 px shows the same on demand', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const panel = page.getByRole('region', { name: 'Chat activity' });
  const planInFeed = page.getByRole('log').getByText('Look around');
  await page.setViewportSize({ width: 761, height: 700 });
  const delegated = step('s', { kind: 'agent', title: 'Delegated', details: { agentId: 'agent' } });
  const command = step('c', { ...RUNNING, details: { command: 'sleep 300' } });
  await chat.show(
    [question('q', 'Go'), working(PLAN, delegated, words('Now I wait.'), command)],
    { status: 'running' },
    { 'agent.subagents': [AGENT], 'agent.stopActivity': null },
  );
  await panel.getByText('Look around').waitFor();
  expect((await panel.boundingBox())?.width).toBe(345);
  expect(await planInFeed.isVisible()).toBe(false);
  await panel.getByRole('button', { name: 'Stop the command' }).click();
  await expect.poll(() => chat.asked('agent.stopActivity')).toEqual([[CHAT_ID, 'c']]);

  await page.setViewportSize({ width: 760, height: 700 });
  await panel.waitFor({ state: 'detached' });
  await planInFeed.waitFor();
  await page.getByRole('button', { name: 'Delegated' }).click();
  await page.getByRole('button', { name: 'Open the subagent’s messages' }).click();
  await panel.getByText('The second one').waitFor();
  await panel.getByRole('alert').getByText('Free limit').waitFor();
  await page.keyboard.press('Escape');
  await panel.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Subagents', exact: true }).click();
  await panel.getByText('Compare the offers').waitFor();
  expect(await panel.getByText('The second one').count()).toBe(0);
});

test('news of a server outdo an older list, and a start that fails says why', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  const web = page.getByText('web · :5173').locator('..');
  const tell = (server: PreviewServer) =>
    page.evaluate(`host.events.emit(${JSON.stringify({ port: 'servers', event: { server } })})`);
  await chat.show(conversation(2), {}, { 'servers.list': [{ ...SERVER, name: 'other' }] });
  await page.getByText('other · :5173').waitFor();
  await page.evaluate(`void (window.list = host.hold('servers.list'))`);
  const remote = { kind: 'remote', connectionId: 's', directory: '/srv' } as const;
  await chat.changeChat({ settings: { ...DEFAULT_TASK_SETTINGS, executionTarget: remote } });
  await expect.poll(() => chat.asked('servers.list')).toHaveLength(2);
  await tell({ ...SERVER, status: 'ready', url: 'http://localhost:5173' });
  await page.evaluate(`list(${JSON.stringify([SERVER])})`);
  await web.getByRole('img', { name: 'running' }).waitFor();

  await tell(SERVER);
  await web.getByRole('img', { name: 'stopped · code 1' }).waitFor();
  await web.getByRole('button', { name: 'Start again' }).click();
  await expect
    .poll(() => page.evaluate('host.toasts.at(-1)?.errorCode'))
    .toBe('unknown-port-method');
});

test('Alt and the arrows lead from request to request, also in a chat of thousands', async () => {
  await using chat = await openChatPage();
  const { page } = chat;
  await chat.show(conversation(3001));
  const field = page.getByRole('textbox').first();
  const atTop = () =>
    page.getByRole('log').evaluate(log => {
      const { top } = log.getBoundingClientRect();
      const messages = [...log.querySelectorAll('[id^="message-shell-"], [id^="msg-"]')];
      return messages.find(each => Math.abs(each.getBoundingClientRect().top - top) < 4)
        ?.textContent;
    });
  await field.press('Alt+ArrowUp');
  await expect.poll(atTop).toMatch(/^Question 29\d\d/);

  await page.getByRole('button', { name: 'Request history' }).click();
  await page.getByRole('listitem').filter({ hasText: 'Question 1000' }).getByRole('button').click();
  await expect.poll(atTop).toMatch(/^Question 1000/);
  await field.press('Alt+ArrowDown');
  await expect.poll(atTop).toMatch(/^Question 1002/);
  await field.press('Alt+ArrowUp');
  await expect.poll(atTop).toMatch(/^Question 1000/);
});

test('who only hears the chat is told once of each request, and of the end', async () => {
  await using chat = await openChatPage();
  const notice = chat.page.locator('[role=status][aria-live=polite]').first();
  const awaiting = (...parts: AssistantMessage['parts']) =>
    chat.update({ ...working(...parts), status: 'awaiting' });
  await chat.show([question('q', 'Go'), working(words('w'))], { status: 'running' });
  await awaiting(permission({ id: '1' }));
  await expect.poll(() => notice.textContent()).toBe('The agent needs your permission');
  const first = await notice.locator('span').elementHandle();
  await awaiting(permission({ id: '1', decision: 'once' }), permission({ id: '2' }));
  await expect.poll(() => first?.evaluate(element => element.isConnected)).toBe(false);
  expect(await notice.textContent()).toBe('The agent needs your permission');
  await chat.update({ ...answer('a', 'Here'), status: 'done' });
  await expect.poll(() => notice.textContent()).toBe('The reply is ready');
});
