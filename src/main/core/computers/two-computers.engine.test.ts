import { expect, onTestFinished, test } from 'vitest';
import type { ModelRequest } from '../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { startTwoComputers } from '../../../../test/support/computers/test-computer.ts';
import type { AttachmentRef } from '../../../shared/attachments.ts';

const ANSWER = 'Hello from afar.';

/** The first drives the other, which has one task. */
async function talkingComputers() {
  const prompts: ModelRequest[] = [];
  const router = await startStandInRouter({
    script(request) {
      // Titles are asked for without tools.
      if (request.tools.length > 0) prompts.push(request);
      return [{ say: ANSWER }];
    },
  });
  onTestFinished(() => router[Symbol.asyncDispose]());
  return { router, prompts, ...(await startTwoComputers(router)) };
}

test('a message from one computer is answered on the other, and the first sees it grow', async () => {
  const { here, there, thereId, chatId } = await talkingComputers();
  const view = await here.call('remoteControl.open', thereId, chatId);
  expect(view).toMatchObject({ error: null, level: 'drive', chats: [{ id: chatId }] });
  const file = { name: 'notes.txt', bytes: Buffer.from('From here') };
  const attachments = (await here.core.attachFiles([file])) as readonly AttachmentRef[];
  const ids = attachments.map(({ id }) => id);
  const sent = await here.call('remoteControl.send', thereId, chatId, 'Good morning', ids);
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
  expect(await there.call('agent.messages', chatId)).toMatchObject([
    { text: 'Good morning', attachments: [{ name: 'notes.txt', size: 9 }] },
    { role: 'assistant' },
  ]);
});

test('a message whose answer got lost is not sent again, and its receipt tells that it arrived', async () => {
  const { router, prompts, here, hereId, there, thereId, chatId } = await talkingComputers();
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
