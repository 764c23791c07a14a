import { expect, test, vi } from 'vitest';
import { startStandInRouter } from '../../../stand-ins/router/start.ts';
import { openCoreWindow } from '../../../test/support/window/core-window.ts';
import { setLogConsole } from '../../main/services/log/log.ts';
import { AuthController, SIGN_OUT_WAIT_MS } from './auth-controller.ts';

setLogConsole(false);

test('signing in brings the account into the window, signing out takes all of it away', async () => {
  await using router = await startStandInRouter();
  const { app, call } = await openCoreWindow({
    async openExternal(url) {
      await router.authorize(url);
    },
  });
  await app.auth.signIn(router.url);
  const shown = () => app.store.get();
  expect(shown().auth).toMatchObject({ kind: 'signed-in', routerUrl: router.url });
  await expect.poll(() => shown().models).not.toHaveLength(0);
  await expect.poll(() => shown().balance).toMatchObject({ balance: 500 });
  await app.settings.flushSettings({ throwOnError: true });
  expect(await call('settings.load', [])).toMatchObject({ routerUrl: router.url });

  app.openSettings();
  app.workspace.openArtifact('https://example.org/of-the-account');
  app.store.patch({ activeChatId: 'chat' });
  await app.auth.signOut();
  expect(shown()).toMatchObject({
    auth: { kind: 'signed-out' },
    models: [],
    balance: null,
    activeChatId: null,
    ui: { settingsOpen: false, workspaceOpen: false, browserRequest: null },
  });
});

test('a failed sign-out that leaves the user signed in is no new sign-in', async () => {
  await using router = await startStandInRouter();
  const asked: string[] = [];
  const { app } = await openCoreWindow({
    async openExternal(url) {
      await router.authorize(url);
    },
    between: call => async (method, args) => {
      asked.push(method);
      if (method === 'auth.signOut') throw new Error('the router is away');
      return call(method, args);
    },
  });
  await app.auth.signIn(router.url);
  await expect(app.auth.reauthenticate(router.url)).rejects.toThrow('the router is away');
  expect(asked.filter(method => method === 'auth.signIn')).toHaveLength(1);
});

test('a web client waits 3 s at most for its computer, and a new sign-in keeps the screen', async () => {
  const { app } = await openCoreWindow({
    between: call => (method, args) =>
      method === 'auth.signOut' ? new Promise(() => {}) : call(method, args),
  });
  const host = { signIn: vi.fn(), signOut: vi.fn(async () => {}) };
  const deps = { ...app, patchSettings: () => {} };
  const auth = new AuthController(deps, host);
  vi.useFakeTimers();
  try {
    app.openSettings();
    const overtaken = auth.signOut();
    await auth.signIn('https://router.test');
    await vi.advanceTimersByTimeAsync(SIGN_OUT_WAIT_MS);
    await overtaken;
    expect(host.signOut).not.toHaveBeenCalled();
    expect(app.store.get().ui.settingsOpen).toBe(true);

    const left = auth.signOut();
    await vi.advanceTimersByTimeAsync(SIGN_OUT_WAIT_MS);
    await left;
    expect(host.signOut).toHaveBeenCalledOnce();
    expect(app.store.get().ui.settingsOpen).toBe(false);
  } finally {
    vi.useRealTimers();
  }
});
