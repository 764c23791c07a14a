import { expect, test } from 'vitest';
import { activeState, device } from '../../../src/application/computers/peers.fixture.ts';
import type { AssistantMessage } from '../../../src/domain/chats/chat-records.ts';
import type { PermissionPart, QuestionPart } from '../../../src/domain/chats/message-parts.ts';
import { answer, question } from '../../../test/support/records/chat-records.ts';
import { openComponentPage } from '../../../test/support/window/component-page.ts';
import type { ShownPeerChat } from './peer-chat-page.fixture.tsx';

const outcome = { requestId: 'r', deviceId: 'desk', chatId: 'c1', method: 'any' };
const asked: QuestionPart = {
  type: 'question',
  id: 'q1',
  questions: [
    {
      header: '',
      question: 'Where?',
      options: [{ label: 'Here', description: '' }],
      multiple: false,
      custom: true,
    },
  ],
  answers: null,
  askedAt: 0,
};
const wanted: PermissionPart = {
  type: 'permission',
  id: 'p1',
  kind: 'shell',
  action: 'shell',
  resource: 'mail',
  detail: 'mail ben',
  decision: null,
  note: '',
  outsideSandbox: true,
};

function waiting(...parts: AssistantMessage['parts']): AssistantMessage {
  return { ...answer('m2', ''), status: 'awaiting', parts };
}

async function opened(shown: ShownPeerChat) {
  const component = await openComponentPage(new URL('peer-chat-page.fixture.tsx', import.meta.url));
  const { page } = component;
  await page.waitForFunction('window.show');
  await page.evaluate(`show(${JSON.stringify(shown)})`);
  return {
    ...component,
    asked: (method: string) => page.evaluate<unknown[][]>(`host.argumentsOf('${method}')`),
    answers: (method: string, value: unknown) =>
      page.evaluate(`host.answers['${method}'] = ${JSON.stringify(value)}`),
    tell: (event: unknown) => page.evaluate(`tell(${JSON.stringify(event)})`),
  };
}

test('a message that is refused over there comes back, and one in doubt stays in the feed', async () => {
  await using chat = await opened({ messages: [question('m1', 'Begin')] });
  const { page } = chat;
  const field = page.getByRole('textbox', { name: 'Message the agent on Work desk' });
  const feed = page.getByRole('log');
  await chat.answers('remoteControl.send', { ...outcome, state: 'rejected', error: 'forbidden' });
  await field.fill(' Go on ');
  await field.press('Enter');
  await expect.poll(() => chat.asked('remoteControl.send')).toHaveLength(1);
  await expect.poll(() => field.inputValue()).toBe(' Go on ');
  expect(await feed.getByText('Go on').count()).toBe(0);

  await chat.answers('remoteControl.send', { ...outcome, state: 'unknown' });
  await field.press('Enter');
  await feed.getByText('Go on').waitFor();
  expect(await field.inputValue()).toBe('');
  await chat.tell({ type: 'outcome', outcome: { ...outcome, state: 'unknown' } });
  await page.getByText('The connection to Work desk dropped').waitFor();

  const message = question('m3', 'Go on');
  await chat.tell({ type: 'message', deviceId: 'desk', chatId: 'c1', message });
  await expect.poll(() => feed.getByText('Go on').count()).toBe(1);
  expect(await chat.asked('remoteControl.send')).toEqual([
    ['desk', 'c1', 'Go on', [], false],
    ['desk', 'c1', 'Go on', [], false],
  ]);
});

test('whoever writes while the computer goes away writes on', async () => {
  await using chat = await opened({ messages: [] });
  const { page } = chat;
  await page.getByRole('textbox', { name: 'Message the agent on Work desk' }).click();
  await page.keyboard.type('Later, ');
  const away = device('desk', { name: 'Work desk', presence: 'offline' });
  await chat.tell({ type: 'state', state: activeState(away) });
  await page.getByRole('button', { name: 'Send later' }).waitFor();
  await page.keyboard.type('or now');
  expect(await page.getByRole('textbox').inputValue()).toBe('Later, or now');
});

test('a computer that sleeps gets the message later, and what is written meanwhile stays', async () => {
  await using chat = await opened({ messages: [], device: { presence: 'sleeping' } });
  const { page } = chat;
  const field = page.getByRole('textbox');
  await page.getByText('asleep since').waitFor();
  await page.evaluate("finishDeferring = host.hold('remoteControl.defer')");
  await field.fill('Later');
  await field.press('Enter');
  await field.fill('Later, or now');
  await page.evaluate('finishDeferring(host.app.store.get().peers.state)');
  await expect.poll(() => page.getByRole('button', { name: 'Send later' }).isEnabled()).toBe(true);
  expect(await field.inputValue()).toBe('Later, or now');
  expect(await chat.asked('remoteControl.defer')).toEqual([['desk', 'c1', 'Later']]);
});

test('what leaves the sandbox over there takes a code of its authenticator', async () => {
  await using chat = await opened({
    messages: [waiting(wanted)],
    view: { desktopActions: true, approvalCode: true },
  });
  const { page } = chat;
  await page.getByRole('button', { name: 'Allow once' }).click();
  const code = page.getByRole('textbox', { name: 'Authenticator code of Work desk' });
  const refusal = { ...outcome, state: 'rejected', error: 'approval-code-invalid' };
  await chat.answers('remoteControl.answerPermission', refusal);
  await code.fill('12 34-56 7');
  await code.press('Enter');
  await page.getByText('The code did not match').waitFor();
  expect(await code.inputValue()).toBe('');
  expect(await chat.asked('remoteControl.answerPermission')).toEqual([
    ['desk', 'c1', 'p1', 'once', '123456'],
  ]);
});

test('whoever may only watch can neither answer nor write', async () => {
  await using chat = await opened({
    messages: [question('m1', 'Begin'), waiting(asked, wanted)],
    view: { level: 'view', desktopActions: true },
  });
  const { page } = chat;
  await expect.poll(() => page.getByText('That computer lets you only watch').count()).toBe(2);
  expect(await page.getByRole('textbox').isDisabled()).toBe(true);
  for (const name of ['Here', 'Allow once', 'Reject', 'Undo', 'Resend']) {
    expect(await page.getByRole('button', { name }).count()).toBe(0);
  }
});

test('folders are chosen on the computer that the chat is on, and the change is made there', async () => {
  const page1 = { path: '/srv/data', parent: '/srv', folders: [] };
  await using chat = await opened({
    messages: [],
    settings: { recentFolders: ['/home/here'] },
    answers: {
      'remoteControl.browseFolders': page1,
      'remoteControl.configure': { ...outcome, state: 'done' },
    },
  });
  const { page } = chat;
  await page.getByRole('button', { name: /Reports/ }).click();
  await page.getByRole('button', { name: 'Add folder' }).waitFor();
  expect(await page.getByText('here', { exact: true }).count()).toBe(0);
  await page.getByRole('button', { name: 'Add folder' }).click();
  await page.getByRole('button', { name: 'Choose folder' }).click();
  await expect
    .poll(() => chat.asked('remoteControl.configure'))
    .toMatchObject([
      [
        'desk',
        'c1',
        { folders: [{ path: '/home/ada/Reports' }, { path: '/srv/data' }] },
        { folders: [{ path: '/home/ada/Reports' }] },
      ],
    ]);
});

test('its agent uses what that computer has, which is managed there alone', async () => {
  await using chat = await opened({
    messages: [],
    answers: { 'remoteControl.configure': { ...outcome, state: 'done' } },
  });
  const { page } = chat;
  await page.getByRole('button', { name: /^Agent settings/ }).click();
  await page.getByRole('button', { name: /^Skills/ }).click();
  await page.getByRole('switch', { name: 'letters' }).click();
  await expect
    .poll(() => chat.asked('remoteControl.configure'))
    .toMatchObject([['desk', 'c1', { tools: { skills: [] } }, {}]]);
  expect(await page.getByRole('button', { name: 'Manage skills' }).count()).toBe(0);
});

test('a message that waited there is no longer shown as sent once its task was stopped', async () => {
  await using chat = await opened({
    messages: [question('m1', 'Begin')],
    chat: { status: 'running' },
    answers: { 'remoteControl.stop': { ...outcome, state: 'done' } },
  });
  const { page } = chat;
  const feed = page.getByRole('log');
  await page.getByRole('textbox').fill('And then');
  await page.getByRole('textbox').press('Enter');
  await feed.getByText('And then').waitFor();
  await page.getByRole('button', { name: 'Stop' }).click();
  await expect.poll(() => feed.getByText('And then').count()).toBe(0);
});
