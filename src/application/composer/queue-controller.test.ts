import { expect, onTestFinished, test } from 'vitest';
import { chat, queued } from '../../../test/support/records/chat-records.ts';
import { type Answers, startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { QueueController } from './queue-controller.ts';

const queueOf = (...texts: string[]) => ({ items: texts.map(text => queued(text)), paused: null });

async function windowWithQueue(answers: Answers = {}) {
  const window = await startScriptedWindow({
    'agent.listChats': [chat('c')],
    'agent.queues': { c: queueOf('a', 'b') },
    ...answers,
  });
  const { app } = window;
  onTestFinished(() => app.dispose());
  return {
    ...window,
    queue: app.chatQueue,
    shown: () => app.chatQueue.queueOf('c').items.map(item => item.text + (item.held ? '*' : '')),
    notice: () => app.store.get().ui.toast?.errorCode,
  };
}

test.each<[string, (queue: QueueController) => Promise<unknown>, string[]]>([
  ['editQueued', queue => queue.editQueued('c', 'a', 'new'), ['new', 'b']],
  ['holdQueued', queue => queue.holdQueued('c', 'b', true), ['a', 'b*']],
  ['moveQueued', queue => queue.moveQueued('c', 'a', 999), ['b', 'a']],
  ['removeQueued', queue => queue.removeQueued('c', 'a'), ['b']],
  ['clearQueue', queue => queue.clearQueue('c'), []],
])('%s shows at once, and is taken back when the host refuses', async (method, change, texts) => {
  const { queue, hold, shown, notice } = await windowWithQueue();
  const answer = hold(`agent.${method}`);
  const changing = change(queue);
  expect(shown()).toEqual(texts);
  answer(new VerdalError('queue-message-no-longer-waiting'));
  expect(await changing).toBeFalsy();
  expect(shown()).toEqual(['a', 'b']);
  expect(notice()).toBe('queue-message-no-longer-waiting');
});

test('a message is sent only after the edit before it has been saved', async () => {
  const { queue, hold, calls } = await windowWithQueue({ 'agent.sendQueuedNow': undefined });
  const saved = hold('agent.editQueued');
  const both = Promise.all([queue.editQueued('c', 'a', 'new'), queue.sendQueuedNow('c', 'a')]);
  await new Promise(setImmediate);
  expect(calls.at(-1)?.[0]).toBe('agent.editQueued');
  saved();
  await both;
  expect(calls.at(-1)?.[0]).toBe('agent.sendQueuedNow');
});

test('a message whose new text could not be saved stays held', async () => {
  const { queue, shown, argumentsOf } = await windowWithQueue({
    'agent.holdQueued': undefined,
    'agent.editQueued': new VerdalError('profile-write-failed'),
  });
  await queue.holdQueued('c', 'a', true);
  expect(await queue.finishQueuedEdit('c', 'a', 'new')).toBe(false);
  expect(shown()).toEqual(['a*', 'b']);
  expect(argumentsOf('agent.holdQueued')).toEqual([['c', 'a', true]]);
});

test.each([
  ['the host is asked what it holds', false, ['a', 'b']],
  ['an event that overtakes its answer wins', true, ['told']],
])('after a removal that may have happened %s', async (_, overtaken, texts) => {
  const { queue, answers, tell, shown } = await windowWithQueue({
    'agent.removeQueued': new VerdalError('queue-outcome-unknown'),
  });
  answers['agent.queues'] = () => {
    if (overtaken) tell({ type: 'queue.updated', chatId: 'c', queue: queueOf('told') });
    return { c: queueOf('a', 'b') };
  };
  expect(await queue.removeQueued('c', 'a')).toBe(false);
  expect(shown()).toEqual(texts);
});

test.each([
  ['queue-removal-expired', 'unavailable', 'queue-removal-expired'],
  ['unknown-port-method', 'unavailable', 'queue-removal-upgrade-required'],
  ['profile-write-failed', 'retry', 'profile-write-failed'],
])('a removal whose undoing fails with %s is left as "%s"', async (code, outcome, told) => {
  const { queue, notice } = await windowWithQueue({
    'agent.undoQueuedRemoval': new VerdalError(code),
  });
  expect(await queue.restoreQueued('c', 'x', 'receipt')).toBe(outcome);
  expect(notice()).toBe(told);
});

test('undoing again asks the host once however often it is pressed, and ends the notice', async () => {
  const { queue, answers, argumentsOf, notice } = await windowWithQueue({
    'agent.undoQueuedRemoval': new VerdalError('profile-write-failed'),
  });
  const restore = () => queue.restoreQueued('c', 'x', 'receipt');
  await restore();
  answers['agent.undoQueuedRemoval'] = undefined;
  expect(await Promise.all([restore(), restore()])).toEqual(['done', 'done']);
  expect(argumentsOf('agent.undoQueuedRemoval')).toHaveLength(2);
  expect(notice()).toBeUndefined();
});
