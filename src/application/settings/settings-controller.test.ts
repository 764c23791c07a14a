import { expect, test } from 'vitest';
import { openCoreWindow } from '../../../test/support/window/core-window.ts';
import { setLogConsole } from '../../main/services/log/log.ts';

setLogConsole(false);

test('another window changes a setting while one waits here: both are saved', async () => {
  const { app, save, stored } = await openSettings();
  app.settings.setTheme('dark');
  await save({ language: 'en' });
  app.settings.adopt(await stored());
  expect(app.store.get().settings).toMatchObject({ theme: 'dark', language: 'en' });
  await app.settings.flushSettings();
  expect(await stored()).toMatchObject({ theme: 'dark', language: 'en' });
});

test('a value that another window changed too is taken back; later changes stay and are saved', async () => {
  const { app, save, stored, held } = await openSettings();
  app.settings.patchSettings({ language: 'en', density: 'compact' });
  const { sent, release } = held();
  const refused = app.settings.flushSettings({ throwOnError: true });
  await sent;
  app.settings.patchSettings({ sidebarCollapsed: true });
  await save({ language: 'fr' });
  release();
  await expect(refused).rejects.toThrow('settings-conflict');
  const { settings, ui } = app.store.get();
  expect(settings).toMatchObject({
    language: 'fr',
    density: 'comfortable',
    sidebarCollapsed: true,
  });
  expect(ui.toast).toMatchObject({ key: 'settings.conflict', kind: 'error' });
  await app.settings.flushSettings();
  expect(await stored()).toMatchObject({ language: 'fr', sidebarCollapsed: true });
});

test('a change that is taken back while it is being saved stays taken back', async () => {
  const { app, stored, held } = await openSettings();
  const { theme } = app.store.get().settings;
  app.settings.setTheme('dark');
  const { sent, release } = held();
  const saved = app.settings.flushSettings();
  await sent;
  app.settings.setTheme(theme);
  // Every window is told of a save, also the one that made it.
  app.settings.adopt({ theme: 'dark' });
  expect(app.store.get().settings.theme).toBe(theme);
  release();
  await saved;
  await app.settings.flushSettings();
  expect(await stored()).toMatchObject({ theme });
});

test('a value that the main process took otherwise shows as it did, whichever word comes first', async () => {
  const tell = { first: true };
  const { app, stored, beforeAnswer } = await openSettings();
  await app.settings.setDefaultIsolation('process');
  beforeAnswer(async () => {
    if (tell.first) app.settings.adopt(await stored());
  });
  for (tell.first of [true, false]) {
    const { defaultTask } = app.store.get().settings;
    // Nobody has confirmed this, so it isn't stored.
    app.settings.patchSettings({ defaultTask: { ...defaultTask, isolation: 'none' } });
    await app.settings.flushSettings({ throwOnError: true });
    if (!tell.first) app.settings.adopt(await stored());
    expect(app.store.get().settings.defaultTask.isolation).toBe(defaultTask.isolation);
  }
});

test('a page that goes in the midst of a save sends what has changed since', async () => {
  const { app, stored, held } = await openSettings();
  app.settings.setTheme('dark');
  const { sent, release } = held();
  void app.settings.flushSettings();
  await sent;
  app.settings.setTheme('light');
  app.settings.sendUnsaved();
  app.dispose();
  release();
  await expect.poll(stored).toMatchObject({ theme: 'light' });
});

test('tasks run without isolation by default only once that is confirmed, by older hosts too', async () => {
  const asked: unknown[] = [];
  let answer: () => boolean = () => false;
  const { app, calls } = await openSettings((method, args) => {
    if (method !== 'sandbox.confirmHostAccess') return undefined;
    asked.push(args);
    return answer();
  });
  const isolation = () => app.store.get().settings.defaultTask.isolation;
  expect(await app.settings.setDefaultIsolation('process')).toBe(true);
  expect(await app.settings.setDefaultIsolation('none')).toBe(false);
  expect(isolation()).toBe('process');

  answer = () => true;
  await app.settings.setDefaultIsolation('none');
  const selection = calls('settings.save').at(-1)?.[2];
  expect(asked.at(-1)).toEqual([`defaults:${selection}`]);
  await app.settings.setDefaultIsolation('process');
  expect(calls('settings.save').at(-1)).toHaveLength(2);

  answer = () => {
    if (asked.at(-1)?.toString() !== '') throw new Error('invalid call: too many arguments');
    return true;
  };
  expect(await app.settings.setDefaultIsolation('none')).toBe(true);
  expect(calls('settings.save').at(-1)).toHaveLength(2);
});

type Answer = (method: string, args: readonly unknown[]) => unknown;

async function openSettings(answer: Answer = () => undefined) {
  const made: (readonly [method: string, args: readonly unknown[]])[] = [];
  const sent = Promise.withResolvers<void>();
  const released = Promise.withResolvers<void>();
  let holds = false;
  let saved = async () => {};
  const { app, call } = await openCoreWindow({
    between: call => async (method, args) => {
      made.push([method, args]);
      if (method === 'settings.save' && holds) {
        sent.resolve();
        await released.promise;
      }
      const answered = await (answer(method, args) ?? call(method, args));
      if (method === 'settings.save') await saved();
      return answered;
    },
  });
  const stored = async () => (await call('settings.load', [])) as object;
  return {
    app,
    stored,
    calls: (name: string) => made.filter(([method]) => method === name).map(([, args]) => args),
    /** As another window does it. */
    save: (change: object) => call('settings.save', [change]),
    /** Runs when a save of this window is stored, and the window doesn't know it yet. */
    beforeAnswer(act: () => Promise<void>) {
      saved = act;
    },
    /** From now on saves of this window wait until they are released. */
    held() {
      holds = true;
      return { sent: sent.promise, release: released.resolve };
    },
  };
}
