import { expect, onTestFinished, test } from 'vitest';
import type { ModelRequest } from '../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { startTestComputer } from '../../../../test/support/computers/test-computer.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';

const ANSWER = 'Hello from afar.';

/** Two computers of one account. The first drives the other, which has one task. */
async function twoComputers() {
  const prompts: ModelRequest[] = [];
  const router = await startStandInRouter({
    script(request) {
      // Titles are asked for without tools.
      if (request.tools.length > 0) prompts.push(request);
      return [{ say: ANSWER }];
    },
  });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const [here, there] = await Promise.all([startTestComputer(router), startTestComputer(router)]);
  await there.call('remoteControl.enable');
  const [hereId, thereId] = await Promise.all([here.deviceId(), there.deviceId()]);
  await expect
    .poll(async () => (await here.state()).devices.find(({ id }) => id === thereId))
    .toMatchObject({ hosting: true, presence: 'online' });
  await there.call('sandbox.confirmHostAccess');
  const chat = await there.call('agent.createChat', DEFAULT_TASK_SETTINGS);
  return { router, prompts, here, hereId, there, thereId, chatId: chat.id };
}

test('a message from one computer is answered on the other, and the first sees it grow', async () => {
  const { here, thereId, chatId } = await twoComputers();
  const view = await here.call('remoteControl.open', thereId, chatId);
  expect(view).toMatchObject({ error: null, level: 'drive', chats: [{ id: chatId }] });
  const sent = await here.call('remoteControl.send', thereId, chatId, 'Good morning');
  expect(sent).toMatchObject({ state: 'done' });
  await expect
    .poll(() => here.told.flatMap(event => (event.type === 'message' ? [event.message] : [])))
    .toContainEqual(
      expect.objectContaining({
        role: 'assistant',
        parts: expect.arrayContaining([
          expect.objectContaining({ type: 'text', markdown: ANSWER }),
        ]),
      }),
    );
});

test('a message whose answer got lost is not sent again, and its receipt tells that it arrived', async () => {
  const { router, prompts, here, hereId, there, thereId, chatId } = await twoComputers();
  await here.call('remoteControl.open', thereId, null);
  router.relay.cause({ kind: 'cut', when: 'before', from: thereId, to: hereId });
  const sent = await here.call('remoteControl.send', thereId, chatId, 'Good morning');
  expect(sent).toMatchObject({ state: 'unknown' });
  await expect.poll(() => there.call('agent.listChats')).toMatchObject([{ status: 'done' }]);
  await there.stop();
  await there.start();
  expect(await there.deviceId()).toBe(thereId);

  await here.call('remoteControl.open', thereId, chatId);
  await expect
    .poll(() =>
      here.told.flatMap(event => (event.type === 'outcome' ? [event.outcome] : [])).at(-1),
    )
    .toMatchObject({ requestId: sent.requestId, state: 'done' });
  expect(prompts).toHaveLength(1);
});
