/** Two real applications of one account: what the one sends, the other does once. */
import { expect, onTestFinished, test } from 'vitest';
import type { ChatRecord, MessageRecord } from '../src/domain/chats/chat-records.ts';
import type { PeerOutcome } from '../src/domain/computers/peer-views.ts';
import type {
  RemoteControlEvent,
  RemoteControlState,
} from '../src/domain/computers/remote-control.ts';
import { DEFAULT_TASK_SETTINGS } from '../src/domain/tasks/task-settings.ts';
import type { App } from './support/application/app.ts';
import { createAppProfile } from './support/application/app-profile.ts';
import { workingApp } from './support/application/working-app.ts';

/** So that the relay can tell its frame from those that the applications exchange beside it. */
const LONG = 'Hello'.repeat(1200);

test('a message whose answer got lost is known to have arrived once its computer is back', async () => {
  const { router, here, there, hereId, thereId, chatId } = await twoComputers();
  await here.app.call('remoteControl.open', thereId, chatId);
  router.relay.cause({ kind: 'unanswered', from: hereId, to: thereId, length: LONG.length });
  const sending = here.app.call('remoteControl.send', thereId, chatId, LONG);
  await expect.poll(() => isDone(there.app, chatId)).toBe(true);

  await there.app.kill();
  const sent = await sending;
  expect(sent).toMatchObject({ state: 'unknown' });
  router.relay.release();
  const again = await there.start();
  const { requestId } = sent as PeerOutcome;
  await expect.poll(() => fates(here.app, requestId)).toEqual(['pending', 'unknown', 'done']);
  expect(await requests(again, chatId)).toEqual([LONG]);
});

test('messages for a computer that is away arrive once, though their sender is killed', async () => {
  const { router, here, there, hereId, thereId, chatId } = await twoComputers();
  await there.app.stop();
  const texts = [LONG, 'two', 'three'];
  for (const text of texts) await here.app.call('remoteControl.defer', thereId, chatId, text);

  router.relay.cause({ kind: 'unanswered', from: hereId, to: thereId, length: LONG.length });
  const back = await there.start();
  await expect.poll(() => requests(back, chatId)).toEqual([LONG]);
  await here.app.kill();
  router.relay.release();

  const again = await here.start();
  await expect.poll(() => requests(back, chatId)).toEqual(texts);
  await expect.poll(async () => (await stateOf(again)).deferred).toEqual([]);
  expect(await requests(back, chatId)).toEqual(texts);
});

/** The application on `there` lets the one on `here` drive it, and has a chat. */
async function twoComputers() {
  const here = await workingApp(() => [{ say: 'Done' }]);
  const there = await createAppProfile({ router: here.router });
  onTestFinished(() => there[Symbol.asyncDispose]());
  const [hereApp, thereApp] = await Promise.all([here.start(), there.start()]);
  await thereApp.call('remoteControl.enable');
  const [hereId, thereId] = [await deviceId(hereApp), await deviceId(thereApp)];
  const isDrivable = async () =>
    (await stateOf(hereApp)).devices.some(({ id, hosting }) => id === thereId && hosting);
  await expect.poll(isDrivable).toBe(true);
  await thereApp.call('sandbox.confirmHostAccess');
  const chat = (await thereApp.call('agent.createChat', DEFAULT_TASK_SETTINGS)) as ChatRecord;
  return {
    router: here.router,
    here: { app: hereApp, start: here.start },
    there: { app: thereApp, start: there.start },
    hereId,
    thereId,
    chatId: chat.id,
  };
}

async function stateOf(app: App): Promise<RemoteControlState> {
  return (await app.call('remoteControl.state')) as RemoteControlState;
}

async function deviceId(app: App): Promise<string> {
  await expect.poll(async () => (await stateOf(app)).connected).toBe(true);
  return (await stateOf(app)).device?.id ?? '';
}

async function isDone(app: App, chatId: string): Promise<boolean> {
  const chats = (await app.call('agent.listChats')) as readonly ChatRecord[];
  return chats.find(({ id }) => id === chatId)?.status === 'done';
}

/** What the user has asked for in the chat. */
async function requests(app: App, chatId: string): Promise<readonly string[]> {
  const messages = (await app.call('agent.messages', chatId)) as readonly MessageRecord[];
  return messages.flatMap(message => (message.role === 'user' ? message.text : []));
}

/** What the windows were told of a change, step by step. */
function fates(app: App, requestId: string): readonly string[] {
  const events = app.events as readonly {
    readonly port: string;
    readonly event: RemoteControlEvent;
  }[];
  return events.flatMap(({ port, event }) =>
    port === 'remoteControl' && event.type === 'outcome' && event.outcome.requestId === requestId
      ? event.outcome.state
      : [],
  );
}
