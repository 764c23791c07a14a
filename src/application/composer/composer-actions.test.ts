import { expect, onTestFinished, test } from 'vitest';
import { routerModel } from '../../../test/support/agent/router-model.ts';
import { chat } from '../../../test/support/records/chat-records.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';

const COMMANDS = [
  { id: '1', name: 'review', description: '', template: 'Review $1', modelId: 'careful' },
  { id: '2', name: 'echo', description: '', template: '$ARGUMENTS' },
];

async function windowWithCommands(activeChatId: string | null) {
  const window = await startScriptedWindow({
    'settings.load': { commands: COMMANDS },
    'catalog.list': [routerModel('quick'), routerModel('careful')],
    'agent.listChats': [chat('c'), chat('other')],
    'agent.send': undefined,
    'agent.startChat': () => chat('new'),
  });
  onTestFinished(() => window.app.dispose());
  window.app.store.patch({ activeChatId });
  return window;
}

test('a command switches the model of its chat and then sends its request, once', async () => {
  const { app, hold, argumentsOf } = await windowWithCommands('c');
  const switched = hold('agent.updateSettings');
  const sending = app.composerActions.send('/review a.txt', []);
  expect(await app.composerActions.send('/review a.txt', [])).toBe(false);
  expect(argumentsOf('agent.send')).toEqual([]);
  switched();
  expect(await sending).toBe(true);
  expect(argumentsOf('agent.updateSettings')).toMatchObject([['c', { modelId: 'careful' }]]);
  expect(argumentsOf('agent.send').map(call => call.slice(0, 2))).toEqual([['c', 'Review a.txt']]);
});

test('a new task starts with the model of its command', async () => {
  const { app, argumentsOf } = await windowWithCommands(null);
  await app.composerActions.send('/review a.txt', []);
  expect(argumentsOf('agent.startChat')[0]).toEqual(
    expect.arrayContaining(['Review a.txt', expect.objectContaining({ modelId: 'careful' })]),
  );
});

test.each([
  ['the user has gone to another chat meanwhile', '/review a.txt', 'other', undefined],
  ['its model was refused', '/review a.txt', 'c', new VerdalError('unknown-model')],
  ['its request comes out empty', '/echo', 'c', undefined],
])('a command stays in its draft when %s', async (_, text, activeChatId, answer) => {
  const { app, hold, argumentsOf } = await windowWithCommands('c');
  app.drafts.set('c', { text });
  const switched = hold('agent.updateSettings');
  const sending = app.composerActions.send(text, []);
  app.store.patch({ activeChatId });
  switched(answer);
  expect(await sending).toBe(false);
  expect(argumentsOf('agent.send')).toEqual([]);
  expect(app.drafts.get('c').text).toBe(text);
});
