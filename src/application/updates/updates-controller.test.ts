import { expect, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import { openScriptedWindow } from '../../../test/support/window/scripted-window.ts';

const NEWER = {
  version: '1.0.001',
  downloaded: true,
  installing: false,
  progress: null,
  manual: null,
  automatic: true,
  channel: 'stable',
} as const;

async function windowWith(answers = {}) {
  const scripted = await openScriptedWindow({ 'update.state': NEWER, ...answers });
  await scripted.app.start();
  return { ...scripted, ui: () => scripted.app.store.get().ui };
}

test('an installation waits until no task is at work', async () => {
  const working = chat('a', { status: 'running' });
  const { app, ui, tell, argumentsOf } = await windowWith({
    'agent.listChats': [working, chat('b', { status: 'awaiting', archivedAt: 1 })],
    'update.install': true,
  });
  const installed = app.updates.installUpdate();
  expect(ui()).toMatchObject({ updateAvailable: '1.0.001', updateQueued: true });
  await app.updates.installUpdate();
  app.updates.cancelQueuedUpdate();
  await installed;
  expect(ui().updateQueued).toBe(false);
  const again = app.updates.installUpdate();
  expect(argumentsOf('update.install')).toEqual([]);
  tell({ type: 'chat.updated', chat: { ...working, status: 'done' } });
  await again;
  expect(argumentsOf('update.install')).toEqual([[]]);
  expect(ui()).toMatchObject({ updateQueued: false, updateInstall: { phase: 'preparing' } });
});

test('the window shows how far an update is, and lets go of one that failed', async () => {
  const install = Promise.withResolvers<boolean>();
  const { app, ui, events } = await windowWith({ 'update.install': install.promise });
  const installed = app.updates.installUpdate();
  const update = { port: 'update', ...NEWER, downloaded: false } as const;
  events.emit({ ...update, progress: 10 });
  expect(ui()).toMatchObject({ updateInstall: { phase: 'preparing' }, updateProgress: 10 });
  events.emit({ ...update, installing: true, progress: 20 });
  expect(ui().updateInstall).toEqual({ phase: 'downloading', progress: 20 });
  events.emit({ ...update, installing: true, downloaded: true });
  expect(ui().updateInstall).toEqual({ phase: 'installing', progress: null });
  install.reject(new Error('not signed'));
  await installed;
  expect(ui()).toMatchObject({ updateInstall: null, toast: { text: 'not signed' } });
});

test.each([
  [
    { ...NEWER, enabled: true },
    { updateCheck: 'idle', updateAvailable: '1.0.001' },
  ],
  [
    { ...NEWER, enabled: true, version: null },
    { updateCheck: 'latest', updateAvailable: null },
  ],
  [
    {
      ...NEWER,
      enabled: false,
      version: null,
      manual: { version: '2.0.0', url: 'https://a.test' },
    },
    { updateCheck: 'off', updateManual: { version: '2.0.0', url: 'https://a.test' } },
  ],
  [
    { ...NEWER, enabled: false, version: null },
    { updateCheck: 'off', updateAutomatic: false },
  ],
  [new Error('away'), { updateCheck: 'idle', updateAvailable: '1.0.001' }],
])('a look for updates that finds %o', async (answer, found) => {
  const { app, ui } = await windowWith({ 'update.check': answer });
  await app.updates.checkForUpdates();
  expect(ui()).toMatchObject(found);
});

test('a channel that could not be changed is the old one again, with its offer', async () => {
  const answer = Promise.withResolvers<void>();
  const { app, ui } = await windowWith({ 'update.setChannel': answer.promise });
  const changed = app.updates.setUpdateChannel('nightly');
  expect(ui()).toMatchObject({ updateChannel: 'nightly', updateAvailable: null });
  answer.reject(new Error('disk full'));
  await changed;
  expect(ui()).toMatchObject({ updateChannel: 'stable', updateAvailable: '1.0.001' });
});
