import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { startTestComputer } from '../../../../test/support/computers/test-computer.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';

test('a message from one computer is answered on the other, and the first sees it grow', async () => {
  const router = await startStandInRouter({ script: () => [{ say: 'Hello from afar.' }] });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const [here, there] = await Promise.all([startTestComputer(router), startTestComputer(router)]);
  await there.call('remoteControl.enable');
  const thereId = await there.deviceId();
  await here.deviceId();
  await expect
    .poll(async () => (await here.state()).devices.find(({ id }) => id === thereId)?.hosting)
    .toBe(true);

  await there.call('sandbox.confirmHostAccess');
  const chat = await there.call('agent.createChat', DEFAULT_TASK_SETTINGS);
  const view = await here.call('remoteControl.open', thereId, chat.id);
  expect(view).toMatchObject({ error: null, level: 'drive', chats: [{ id: chat.id }] });
  const sent = await here.call('remoteControl.send', thereId, chat.id, 'Good morning');
  expect(sent).toMatchObject({ state: 'done' });
  await expect
    .poll(() => here.told.flatMap(event => (event.type === 'message' ? [event.message] : [])))
    .toContainEqual(
      expect.objectContaining({
        role: 'assistant',
        parts: expect.arrayContaining([
          expect.objectContaining({ type: 'text', markdown: 'Hello from afar.' }),
        ]),
      }),
    );
});
