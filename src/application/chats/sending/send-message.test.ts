import { describe, expect, test } from 'vitest';
import { answer, chat, question } from '../../../../test/support/records/chat-records.ts';
import {
  type Answers,
  startScriptedWindow,
} from '../../../../test/support/window/scripted-window.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';

const FILE = { id: 'file', name: 'a.txt', kind: 'file', size: 1 } as const;
const LOST = new VerdalError('host-call-outcome-unknown');
const started = (_settings: unknown, _text: string, _files: unknown, id: string) =>
  chat(id, { status: 'running' });

/** Everything that needs no answer of the host has happened. */
const settled = () => new Promise(setImmediate);

async function openWindow(answers: Answers, chatId: string | null) {
  const window = await startScriptedWindow({
    'agent.listChats': [chat('c')],
    'agent.startChat': started,
    'agent.send': true,
    'agent.enqueue': { id: 'queued' },
    'agent.sendQueuedNow': undefined,
    'agent.stop': undefined,
    'agent.remove': undefined,
    ...answers,
  });
  const { app } = window;
  app.chats.selectChat(chatId);
  await settled();
  const activeId = () => app.store.get().activeChatId ?? '';
  return {
    ...window,
    chats: app.chats,
    activeId,
    /** What the user sees of the active chat. */
    screen() {
      const { chats, messages, ui } = app.store.get();
      return {
        status: chats.find(({ id }) => id === activeId())?.status,
        feed: messages[activeId()]?.map(one => (one.role === 'user' ? one.text : one.id)),
        draft: app.drafts.get(activeId()).text,
        toast: ui.toast?.text,
      };
    },
    /** Sends wait for the settings, until the function is called. */
    holdSettings() {
      app.settings.patchSettings({ sidebarWidth: 333 });
      return window.hold('settings.save');
    },
  };
}

const inChat = (answers: Answers = {}) => openWindow(answers, 'c');
const inNewTask = (answers: Answers = {}) => openWindow(answers, null);

describe('a further message', () => {
  test.each([
    ['taken', true, true, { status: 'idle', feed: ['hi'], draft: '' }],
    ['stopped by the host', false, true, { status: 'idle', feed: [], draft: 'hi' }],
    ['refused', new Error('no'), false, { status: 'error', feed: [], draft: 'hi', toast: 'no' }],
    ['in doubt', LOST, true, { status: 'idle', feed: ['hi'], draft: '', toast: LOST.code }],
  ])('shows at once, and is then %s', async (_, hostAnswer, result, expected) => {
    const { app, chats, screen, hold } = await inChat();
    const answerSend = hold('agent.send');
    app.drafts.set('c', { text: 'hi' });
    const sending = chats.send('hi');
    expect(screen()).toEqual({ status: 'running', feed: ['hi'], draft: '' });
    answerSend(hostAnswer);
    expect(await sending).toBe(result);
    expect(screen()).toEqual(expected);
  });

  test('comes back with its files before what the user has begun meanwhile', async () => {
    const { app, chats } = await inChat({ 'agent.send': new Error('no') });
    const sending = chats.send('first', [FILE]);
    app.drafts.set('c', { text: 'second' });
    await sending;
    expect(app.drafts.get('c')).toEqual({ text: 'first\n\nsecond', attachments: [FILE] });
  });

  test("no longer looks running once its turn has ended, though the host's answer is late", async () => {
    const { chats, screen, hold, tell } = await inChat();
    hold('agent.send');
    void chats.send('hi');
    tell({ type: 'message.updated', chatId: 'c', message: answer('a', 'done') });
    expect(screen().status).toBe('idle');
  });

  test('is not overtaken by the next one while the settings are saved', async () => {
    const { chats, calls, hold, holdSettings, tell } = await inChat();
    const save = holdSettings();
    hold('agent.send');
    void chats.send('first');
    const second = chats.sendNow('second');
    save();
    await settled();
    expect(calls.at(-1)?.[0]).toBe('agent.send');
    tell({ type: 'chat.updated', chat: chat('c', { status: 'running' }) });
    expect(await second).toBe(true);
    expect(calls.slice(-2)).toEqual([
      ['agent.enqueue', ['c', 'second', []]],
      ['agent.sendQueuedNow', ['c', 'queued']],
    ]);
  });

  test.each([
    [new Error('queue-full'), 'hi'],
    [LOST, ''],
  ])('that the queue fails to take (%s) leaves the feed alone', async (error, draft) => {
    const { chats, screen } = await inChat({
      'agent.listChats': [chat('c', { status: 'awaiting' })],
      'agent.enqueue': error,
    });
    expect(await chats.send('hi')).toBe(false);
    expect(screen()).toEqual({ status: 'awaiting', feed: [], draft, toast: error.message });
  });

  test('for a chat that the user removes meanwhile goes nowhere', async () => {
    const { app, chats, holdSettings, argumentsOf } = await inChat();
    const save = holdSettings();
    const sending = chats.sendTo('c', 'hi');
    await chats.removeChat('c');
    save();
    expect(await sending).toBe(false);
    expect([argumentsOf('agent.send'), app.drafts.get('c').text]).toEqual([[], '']);
  });
});

test.each([
  ['first', inNewTask, 'agent.startChat', 0],
  ['further', inChat, 'agent.send', 1],
])('a stop keeps a %s message from leaving', async (_, open, method, stops) => {
  const { chats, screen, holdSettings, argumentsOf } = await open();
  const save = holdSettings();
  const sending = chats.send('hi');
  await settled();
  await chats.stop();
  save();
  expect(await sending).toBe(true);
  expect(screen()).toEqual({ status: 'stopped', feed: [], draft: 'hi' });
  expect([argumentsOf(method), argumentsOf('agent.stop').length]).toEqual([[], stops]);
});

describe('a first message', () => {
  test('opens its chat at once, which no list of the host takes away', async () => {
    const { app, chats, screen, activeId, hold, tell, argumentsOf } = await inNewTask();
    const answerStart = hold('agent.startChat');
    const sending = chats.send('Sort my files. By date.', [FILE]);
    const id = activeId();
    expect(id).toMatch(/^chat_req_[0-9a-f]{32}$/);
    await settled();
    tell({ type: 'chats.reset', chats: [chat('c')] });
    chats.selectChat(id);
    expect(argumentsOf('agent.messages')).toEqual([]);
    tell({ type: 'chat.updated', chat: chat(id, { titleLabel: { kind: 'untitled' }, title: '' }) });
    expect(app.store.get().chats.map(({ title }) => title)).toEqual(['c', 'Sort my files.']);
    expect(screen()).toMatchObject({ status: 'running', feed: ['Sort my files. By date.'] });
    tell({ type: 'chat.updated', chat: chat(id, { status: 'done' }) });
    answerStart(chat(id, { status: 'running' }));
    await sending;
    expect([screen().status, chats.isKnownToHost(id)]).toEqual(['done', true]);
    expect(argumentsOf('sandbox.confirmHostAccess')).toEqual([[`create:${id}`]]);
  });

  test.each([
    ['sandbox.confirmHostAccess', false, true, 'isolation.hostAccessDeclined'],
    ['agent.startChat', new Error('no'), started, 'no'],
  ])('that %s refuses can be sent again in its chat', async (method, no, yes, toast) => {
    const { chats, screen, activeId, answers, argumentsOf } = await inNewTask({ [method]: no });
    expect(await chats.send('hi')).toBe(false);
    expect(screen()).toEqual({ status: 'error', feed: [], draft: 'hi', toast });
    const id = activeId();
    answers[method] = yes;
    expect(await chats.send('hello')).toBe(true);
    expect(argumentsOf('agent.startChat').at(-1)?.slice(1)).toEqual(['hello', [], id]);
    expect(screen()).toMatchObject({ status: 'running', feed: ['hello'], draft: '' });
  });

  test('that a server refuses may have moved its project there', async () => {
    const { app, chats, answers } = await inNewTask({ 'agent.startChat': new Error('no') });
    const remote = { connectionId: 'attic', projectId: 'notes', directory: '/projects/notes' };
    const { connectionId, directory } = remote;
    const executionTarget = { kind: 'remote', connectionId, directory } as const;
    await app.chatSettings.updateTaskSettings({ executionTarget }, null);
    answers['settings.load'] = { projects: [{ path: '/notes', name: 'Notes', remote }] };
    await chats.send('hi');
    await expect.poll(() => app.store.get().settings.projects).toMatchObject([{ remote }]);
  });

  test('that fails takes the one behind it back too', async () => {
    const { chats, screen, argumentsOf } = await inNewTask({ 'agent.startChat': new Error('no') });
    await Promise.all([chats.send('first'), chats.send('second')]);
    expect(screen()).toMatchObject({ feed: [], draft: 'first\n\nsecond' });
    expect(argumentsOf('agent.enqueue')).toEqual([]);
  });

  test('that is stopped on its way comes back, and the next one waits for that', async () => {
    const { chats, screen, activeId, hold, tell, argumentsOf } = await inNewTask();
    const answerStart = hold('agent.startChat');
    const first = chats.send('first');
    await settled();
    await chats.stop();
    const second = chats.send('second');
    tell({ type: 'chat.updated', chat: chat(activeId(), { status: 'stopped' }) });
    answerStart(new VerdalError('chat-start-cancelled'));
    await Promise.all([first, second]);
    expect(screen()).toEqual({ status: 'stopped', feed: ['second'], draft: 'first' });
    expect([argumentsOf('agent.startChat').length, argumentsOf('agent.send').length]).toEqual([
      1, 1,
    ]);
  });

  test.each([
    ['had it', [question('record', 'hi')], { feed: ['hi'], draft: '' }],
    ['never got it', [], { feed: [], draft: 'hi' }],
  ])('that the host showed before a stop, while the agent %s', async (_, stored, expected) => {
    const { chats, screen, activeId, hold, tell } = await inNewTask({ 'agent.messages': stored });
    const answerStart = hold('agent.startChat');
    const sending = chats.send('hi');
    await settled();
    tell({ type: 'chat.updated', chat: chat(activeId(), { status: 'running' }) });
    tell({ type: 'messages.reset', chatId: activeId(), messages: [question('start', 'hi')] });
    await chats.stop();
    answerStart(new VerdalError('chat-start-cancelled'));
    await sending;
    expect(screen()).toEqual({ status: 'stopped', ...expected });
  });

  test.each([
    ['lost', LOST],
    ['about another chat', chat('other')],
  ])('whose answer is %s is asked for again with the next list', async (_, first) => {
    const window = await inNewTask({ 'agent.startChat': first });
    const { app, chats, screen, activeId, answers, tell, argumentsOf } = window;
    expect(await chats.send('hi')).toBe(true);
    expect(screen()).toMatchObject({ feed: ['hi'], draft: '' });
    const answerStart = window.hold('agent.startChat');
    answers['agent.messages'] = [question('record', 'hi')];
    tell({ type: 'chats.reset', chats: [] });
    tell({ type: 'chats.reset', chats: [] });
    await settled();
    // Newer than the answer that is on its way.
    tell({ type: 'chat.updated', chat: chat(activeId(), { status: 'done' }) });
    answerStart(chat(activeId(), { status: 'running' }));
    await settled();
    const [request, ...again] = argumentsOf('agent.startChat');
    expect(again).toEqual([request]);
    expect(screen()).toMatchObject({ status: 'done', feed: ['hi'] });
    expect(app.store.get().chats).toHaveLength(1);
  });

  test.each([
    ['has started', started, 'agent.enqueue', ''],
    ['stays in doubt', new VerdalError('chat-start-outcome-unknown'), 'agent.send', ''],
    ['was called off', new VerdalError('chat-start-cancelled'), 'agent.send', 'first'],
  ])('in doubt is cleared up before the next: it %s', async (_, again, method, draft) => {
    const { chats, screen, activeId, answers, calls, tell } = await inNewTask({
      'agent.startChat': LOST,
    });
    await chats.send('first');
    tell({ type: 'chat.updated', chat: chat(activeId()) });
    answers['agent.startChat'] = again;
    expect(await chats.send('second')).toBe(true);
    expect(calls).toContainEqual([method, [activeId(), 'second', []]]);
    expect(screen().draft).toBe(draft);
  });
});

describe('sending again', () => {
  const KEPT = question('kept', 'hi');
  const NO_WORD = new VerdalError('agent-prompt-outcome-unknown');

  /** The user clicks twice on the button of the last message. */
  async function resendLast({ app, chats, activeId }: Awaited<ReturnType<typeof openWindow>>) {
    const id = app.store.get().messages[activeId()]?.at(-1)?.id ?? '';
    await Promise.all([chats.resend(activeId(), id), chats.resend(activeId(), id)]);
  }

  test.each([
    ['never got', [], ['hi'], 1, []],
    ['has not answered', [KEPT], ['hi'], 0, [['c', 'kept']]],
    ['has answered', [KEPT, answer('a', 'Done')], ['hi', 'a'], 0, []],
    ["can't tell of", new Error('no'), ['hi'], 0, []],
  ])('a message in doubt that the host %s', async (_, stored, feed, sends, resends) => {
    const window = await inChat({ 'agent.send': NO_WORD, 'agent.resend': undefined });
    const { app, chats, screen, answers, argumentsOf } = window;
    await chats.send('hi', [FILE]);
    app.drafts.set('c', { text: 'typed' });
    Object.assign(answers, { 'agent.send': true, 'agent.messages': stored });
    await resendLast(window);
    expect(argumentsOf('agent.send')).toEqual(Array(1 + sends).fill(['c', 'hi', [FILE]]));
    expect(argumentsOf('agent.resend')).toEqual(resends);
    expect(screen()).toMatchObject({ feed, draft: 'typed' });
  });

  test('a message in doubt that is refused then comes back to the composer', async () => {
    const window = await inChat({ 'agent.send': NO_WORD });
    await window.chats.send('hi');
    window.app.drafts.set('c', { text: 'typed' });
    window.answers['agent.send'] = new Error('no');
    await resendLast(window);
    expect(window.screen()).toMatchObject({ feed: [], draft: 'hi\n\ntyped' });
  });

  test.each([
    ['starts now', started, 0],
    ['has kept it unsent', new VerdalError('chat-start-outcome-unknown'), 1],
  ])('a first message in doubt asks for its start again: the host %s', async (_, again, count) => {
    const window = await inNewTask({ 'agent.startChat': NO_WORD, 'agent.resend': undefined });
    const { chats, screen, activeId, answers, tell, argumentsOf } = window;
    await chats.send('hi');
    // A stop that may not have arrived settles nothing.
    answers['agent.stop'] = LOST;
    await chats.stop();
    tell({ type: 'chat.updated', chat: chat(activeId(), { status: 'error' }) });
    Object.assign(answers, { 'agent.startChat': again, 'agent.messages': [KEPT] });
    await resendLast(window);
    expect([argumentsOf('agent.startChat').length, argumentsOf('agent.send')]).toEqual([2, []]);
    expect(argumentsOf('agent.resend')).toHaveLength(count);
    expect(screen().feed).toEqual(['hi']);
  });
});

test.each([
  ['an interrupted answer', {}, true, 1],
  ['a finished answer', {}, undefined, 0],
  ['a chat that shows an undo', { revertedFrom: 'later' }, true, 0],
] as const)('continues once after %s', async (_, fields, interrupted, count) => {
  const { chats, argumentsOf } = await inChat({
    'agent.listChats': [chat('c', fields)],
    'agent.messages': [{ ...answer('a', ''), interrupted }],
  });
  await Promise.all([chats.continueTask('c', 'Go on'), chats.continueTask('c', 'Go on')]);
  expect(argumentsOf('agent.send')).toHaveLength(count);
});
