import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { startTwoComputers } from '../../../../test/support/computers/test-computer.ts';
import type { AttachmentRef } from '../../../shared/attachments.ts';

const ANSWER = 'Hello from afar.';

test('a message from one computer is answered on the other, and the first sees it grow', async () => {
  const router = await startStandInRouter({ script: () => [{ say: ANSWER }] });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const { here, there, thereId, chatId } = await startTwoComputers(router);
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
